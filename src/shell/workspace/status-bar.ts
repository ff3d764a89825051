/*
 * Builds the status bar and keeps it in step with the active editor. The controls change the view
 * or the active artboard, and `refresh` reads the state back into them, so they hold no document
 * state of their own. Without an editor, the zoom, rotation and artboard controls do nothing.
 * Typed zooms and menu presets take the same path as text through `zoomTo`.
 */
import { wholeTurn } from '../../base/numbers';
import { typedZoom, zoomText } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import type { ToolClass } from '../../editing/gestures/tool';
import { shortToolName } from '../../editing/gestures/tool';
import type { App } from '../app/app';
import type { MenuItem } from '../commands/menu-types';
import { popupMenu } from '../commands/popup-menu';
import { buildElement } from '../ui/build-element';
import { icon } from '../ui/icons';
import { iconButton, selectField } from '../ui/small-controls';
import type { StatusBar } from './chrome-types';
import { toolHint } from './tool-hint';
import './status-bar.css';

/**
 * Factors, where 1 stands for 100%.
 */
const ZOOM_PRESETS: readonly number[] = [
  0.0313, 0.0625, 0.125, 0.25, 0.3333, 0.5, 0.6667, 1, 1.5, 2, 3, 4, 6, 8, 12, 16, 32, 64,
];

/**
 * Labels keep the sign, but values are turned into 0 to 359: -15 is listed as `-15°` with the
 * value 345.
 */
const ROTATIONS = [0, 15, 30, 45, 60, 90, 120, 150, 180, -15, -30, -45, -60, -90, -120, -150];

/** Creates the status bar: zoom, rotation, artboard, current tool with its hint, and the panels button. */
export function createStatusBar(app: App): StatusBar {
  const zoom = zoomField(app);
  const rotation = selectField(
    'View rotation',
    ROTATIONS.map(angle => ({ value: (angle + 360) % 360, label: `${angle}°` })),
    0,
    value => {
      if (!app.editor) return;
      app.editor.view.rotateView(Number(value));
      app.editor.viewChanged();
    },
  );
  const artboards = artboardNavigator(app);
  const tool = buildElement('span.status-tool');
  const hint = buildElement('p.status-hint', { 'aria-hidden': 'true' });
  const panels = iconButton('panel-right', 'Panels', () => app.setDockOpen(!app.dockOpen), {
    pressed: app.dockOpen,
    className: 'status-panels',
  });
  panels.dataset.tip = 'Show or hide panels';

  const refresh = (): void => {
    // Comes before the editor check, because the dock can be toggled without a document.
    panels.setAttribute('aria-pressed', String(app.dockOpen));
    const { editor } = app;
    if (!editor) return;
    zoom.refresh();
    // Rounded and brought to a whole turn to match the option values, which are whole degrees
    // without a sign.
    rotation.set(wholeTurn(Math.round(editor.view.rotation)));
    artboards.refresh(editor);
    const current = app.tool?.constructor as ToolClass | undefined;
    tool.textContent = current ? shortToolName(current) : '';
  };

  return {
    el: buildElement(
      'footer.statusbar',
      { role: 'region', 'aria-label': 'Status bar' },
      zoom.el,
      buildElement('div.status-group.status-rotation', icon('rotate-cw', 13), rotation.el),
      artboards.el,
      tool,
      hint,
      panels,
    ),
    refresh,
    setHint: text => hint.replaceChildren(...toolHint(text)),
  };
}

/** Creates the zoom field with a menu of presets. */
function zoomField(app: App): { el: HTMLElement; refresh(): void } {
  const refresh = (): void => {
    // Leaves the field alone while it has focus, or a refresh would overwrite what the user is
    // typing.
    if (app.editor && document.activeElement !== input) input.value = zoomText(app.editor.view.zoom);
  };
  const apply = (text: string): void => {
    if (app.editor) zoomTo(app.editor, text);
    refresh();
  };
  const input: HTMLInputElement = buildElement('input.zoom-text', {
    type: 'text',
    inputmode: 'decimal',
    autocomplete: 'off',
    'aria-label': 'Zoom level',
    onfocus: () => input.select(),
    onblur: refresh,
    onkeydown: event => {
      // Keeps typed keys from bubbling to key handlers further up.
      event.stopPropagation();
      // The text must be applied before the blur, which puts the current zoom back into the field.
      // Escape only blurs and so drops the typed text.
      if (event.key === 'Enter') apply(input.value);
      if (event.key === 'Enter' || event.key === 'Escape') input.blur();
    },
  });
  // Runs the text as if it had been typed. A preset therefore zooms to what its label says, such
  // as `150%`, and not to the number in the list.
  const choice = (label: string, text = label): MenuItem => ({
    type: 'cmd',
    label,
    enabled: true,
    checked: null,
    run: () => apply(text),
  });
  const presets = iconButton('chevron-down', 'Zoom presets', () => {
    const { left, top } = presets.getBoundingClientRect();
    const items: MenuItem[] = [
      ...ZOOM_PRESETS.map(zoom => choice(zoomText(zoom))),
      { type: 'sep' },
      choice('Fit Artboard', 'fit'),
      choice('Fit All', 'all'),
    ];
    popupMenu(app, items, { x: left - 60, y: top - 4, above: true, anchor: presets, label: 'Zoom presets' });
  });
  presets.setAttribute('aria-haspopup', 'menu');
  return { el: buildElement('div.status-group.status-zoom', input, presets), refresh };
}

/** Zooms to a percentage, the active artboard (`fit`) or all artboards (`all`). Ignores other text. */
function zoomTo(editor: Editor, text: string): void {
  if (text === 'fit') editor.fitArtboard();
  else if (text === 'all') editor.fitAll();
  else {
    const zoom = typedZoom(text);
    // Rejects NaN, infinity, zero and negative numbers, so the view keeps its zoom.
    if (!Number.isFinite(zoom) || zoom <= 0) return;
    editor.view.zoomTo(zoom);
    editor.viewChanged();
  }
}

/** Creates the controls for switching between artboards. */
function artboardNavigator(app: App): { el: HTMLElement; refresh(editor: Editor): void } {
  // Takes a function, because the index depends on the editor and artboard that are active at the
  // time of the click. The artboard is made active first, since `fitArtboard` works on the active
  // one.
  const goTo = (index: (editor: Editor) => number): void => {
    if (!app.editor) return;
    app.editor.setActiveArtboard(index(app.editor));
    app.editor.fitArtboard();
    app.statusbar.refresh();
  };
  const last = (editor: Editor): number => editor.doc.artboards.length - 1;
  const back = [
    iconButton('chevrons-left', 'First artboard', () => goTo(() => 0)),
    iconButton('chevron-left', 'Previous artboard', () => goTo(editor => editor.activeArtboard - 1)),
  ];
  const onward = [
    iconButton('chevron-right', 'Next artboard', () => goTo(editor => editor.activeArtboard + 1)),
    iconButton('chevrons-right', 'Last artboard', () => goTo(last)),
  ];
  const select = selectField('Artboard', [], null, value => goTo(() => Number(value)));
  return {
    el: buildElement('div.status-group.status-artboards', back, select.el, onward),
    refresh(editor) {
      const { length } = editor.doc.artboards;
      // Options are only numbers from 1 up, so they change only with the count of artboards. They
      // must exist before `set` can select one.
      if (select.el.options.length !== length)
        select.el.replaceChildren(
          ...editor.doc.artboards.map((_board, i) => buildElement('option', { value: String(i) }, i + 1)),
        );
      select.set(editor.activeArtboard);
      // This keeps the steps by one within range, as `goTo` doesn't check the index. With a single
      // artboard, all four buttons are disabled.
      for (const button of back) button.disabled = editor.activeArtboard <= 0;
      for (const button of onward) button.disabled = editor.activeArtboard >= last(editor);
    },
  };
}
