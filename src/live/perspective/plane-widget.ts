/*
 * Builds a small SVG picture whose faces act as radio buttons for the active perspective plane.
 * Pointer presses and keys both end in `choosePlane`, which changes the view state; the widget's
 * own marks, colors and corner change only when `refresh` reads that state back. The element
 * starts hidden, so it stays out of sight until `refresh` finds an editor with a visible grid.
 * Double-clicking outside the hide button asks for a corner, which is kept in the preferences
 * rather than written to the element.
 */
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import { svgElement } from '../../shell/ui/svg-element';
import { docPerspectiveGrid } from './document-grid';
import { PLANE_LABELS } from './perspective-grid';
import { choosePlane } from './plane-keys';
import { type PerspectiveViewState, perspectiveViewState, type WidgetCorner } from './view-state';
import './plane-widget.css';

type Face = PerspectiveViewState['plane'];

/** A small picture of the planes that selects the active one. */
export interface PlaneWidget {
  el: HTMLElement;
  /** Updates the widget for the active document. */
  refresh(): void;
}

/** In arrow key order. */
const FACES: readonly Face[] = ['left', 'floor', 'right', 'none'];

/**
 * Polygon points in the 64×64 view box of the picture. `none` has no polygon because it is drawn
 * as a circle with a stroke through it.
 */
const SHAPES: Readonly<Record<Exclude<Face, 'none'>, string>> = {
  left: '6,9 29,19 29,42 6,32',
  right: '58,9 35,19 35,42 58,32',
  floor: '32,45 58,53 32,62 6,53',
};

/**
 * Offsets into `FACES`. Enter and space map to 0, so they choose the focused face itself.
 */
const STEPS: Readonly<Record<string, number>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
  Enter: 0,
  ' ': 0,
};

export function createPlaneWidget(app: App): PlaneWidget {
  const choose = (face: Face): void => {
    if (app.editor) choosePlane(app, app.editor, face);
  };
  const faces = FACES.map(face => {
    const shape =
      face === 'none'
        ? [svgElement('circle', { cx: 7, cy: 57, r: 5 }), svgElement('path', { d: 'M3.5 60.5 10.5 53.5' })]
        : [svgElement('polygon', { points: SHAPES[face] })];
    const item = svgElement(
      'g',
      { role: 'radio', class: `plane-face ${face}`, 'aria-label': PLANE_LABELS[face] },
      ...shape,
    );
    item.addEventListener('pointerdown', event => {
      event.preventDefault();
      // Keeps the press from handlers on ancestors. A double-click is a separate event and still
      // reaches the widget's `ondblclick`.
      event.stopPropagation();
      choose(face);
    });
    return item;
  });
  const picture = svgElement('svg', { viewBox: '0 0 64 64', role: 'presentation' }, ...faces);
  const group = buildElement(
    'div.plane-faces',
    {
      role: 'radiogroup',
      'aria-label': 'Active perspective plane',
      onkeydown: event => {
        const step = STEPS[event.key];
        const from = faces.indexOf(document.activeElement as unknown as SVGGElement);
        // Compares with undefined because 0 is a valid step. `from` is -1 when the focus isn't on
        // a face.
        if (step === undefined || from < 0) return;
        event.preventDefault();
        event.stopPropagation();
        // Adding the length keeps the remainder from going negative, so the keys wrap around:
        // ArrowUp on `left` gives (0 - 1 + 4) % 4 = 3, which is `none`.
        const to = (from + step + faces.length) % faces.length;
        choose(FACES[to]);
        faces[to].focus();
      },
    },
    picture,
  );
  const hide = iconButton('x', 'Hide perspective grid', () => app.commands.run('perspective.show'), {
    size: 12,
    className: 'plane-widget-hide',
  });
  hide.dataset.tip = 'Hide Grid';
  const el = buildElement(
    'div.plane-widget',
    {
      hidden: true,
      ondblclick: event => {
        if (!hide.contains(event.target as Node)) void planeWidgetOptions(app);
      },
    },
    group,
    hide,
  );

  const refresh = (): void => {
    const { editor, prefs } = app;
    const view = editor && perspectiveViewState(editor);
    el.hidden = !view?.visible;
    if (!editor || !view?.visible) return;
    el.dataset.corner = prefs.get('perspectiveWidgetCorner');
    const { colors } = docPerspectiveGrid(editor.doc);
    for (const [i, face] of FACES.entries()) {
      const isActive = face === view.plane;
      faces[i].setAttribute('aria-checked', String(isActive));
      // Only the active face is a tab stop, so Tab enters the group there and the arrow keys move
      // within it.
      faces[i].setAttribute('tabindex', isActive ? '0' : '-1');
      if (face !== 'none') faces[i].style.setProperty('--plane', colors[face]);
    }
  };
  return { el, refresh };
}

const CORNERS: readonly { value: WidgetCorner; label: string }[] = [
  { value: 'top-left', label: 'Top Left' },
  { value: 'top-right', label: 'Top Right' },
  { value: 'bottom-left', label: 'Bottom Left' },
  { value: 'bottom-right', label: 'Bottom Right' },
];

/** Asks for the canvas corner where the widget is shown. */
async function planeWidgetOptions(app: App): Promise<void> {
  const answer = await app.dialogs.form<{ corner: WidgetCorner }>({
    title: 'Plane Widget Options',
    fields: [
      {
        key: 'corner',
        label: 'Position',
        type: 'select',
        value: app.prefs.get('perspectiveWidgetCorner'),
        options: CORNERS,
      },
    ],
  });
  if (!answer) return;
  // Storing the corner doesn't move the widget: `refresh` has to copy it to `data-corner`.
  app.prefs.set('perspectiveWidgetCorner', answer.corner);
  app.refreshChrome();
}
