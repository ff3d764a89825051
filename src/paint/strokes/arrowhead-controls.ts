import type { Arrowhead } from '../../core/document/node';
import type { Mixed } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { commonStyleValue, commonValue } from '../../editing/operations/apply-paint';
import { changeEach, type EachEdits, eachValue } from '../../editing/operations/change-each';
import { ARROWHEAD_SHAPES } from '../../engines/paint/arrowhead-shapes';
import type { PathEnd } from '../../engines/paint/arrowheads';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { closePopover, openPopover } from '../../shell/ui/popover';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, propertyRow } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { arrowheadPreview } from './arrowhead-preview';
import { ARROWHEAD_SCALES } from './each-stroke';
import type { ApplyStroke, StrokeControls } from './stroke-panel';

type Alignment = NonNullable<Arrowhead['align']>;

const ALIGNMENTS = [
  { value: 'beyond', label: 'Extend arrow tip beyond end of path', icon: 'arrow-beyond' },
  { value: 'end', label: 'Place arrow tip at end of path', icon: 'arrow-at-end' },
] as const;
const ENDS = {
  start: { key: 'arrowStart', other: 'end', name: 'Start' },
  end: { key: 'arrowEnd', other: 'start', name: 'End' },
} as const;

/** The arrowhead controls of the Stroke panel. */
export function arrowheadControls(app: App, apply: ApplyStroke): StrokeControls {
  /** Whether start and end share one scale. */
  let linked = true;
  /** The last chosen or displayed alignment, used for the next arrowhead. */
  let arrowAlignValue: Alignment = 'beyond';

  /** Returns the arrowhead that all selected objects share at one end. */
  const current = (end: PathEnd): Arrowhead | null => {
    const value = app.editor && commonStyleValue(app.editor, ENDS[end].key);
    return value && value !== MIXED ? value : null;
  };
  const change = (how: EachEdits['arrowheads'], undoText: string, coalesce: string | null = null): void => {
    if (app.editor) changeEach(app.editor, 'arrowheads', how, undoText, coalesce);
  };

  const choose = (end: PathEnd, shape: string | null): void => {
    const { key, other, name } = ENDS[end];
    const arrow = current(end);
    const made: Arrowhead | null = shape
      ? {
          shape,
          scale: arrow?.scale ?? current(other)?.scale ?? 100,
          align: arrow?.align ?? arrowAlignValue,
        }
      : null;
    apply({ [key]: made }, `${name} Arrowhead`);
  };
  const pickArrow = (end: PathEnd, button: HTMLElement): void => {
    if (!app.editor) return;
    const shown = current(end)?.shape ?? null;
    const option = (shape: string | null, label: string): HTMLElement =>
      buildElement(
        'button.arrowhead-option',
        {
          type: 'button',
          role: 'option',
          'aria-selected': String(shape === shown),
          'data-autofocus': shape === shown,
          onclick: () => {
            closePopover();
            choose(end, shape);
            button.focus();
          },
        },
        arrowheadPreview(shape, end),
        label,
      );
    const options = [
      option(null, 'None'),
      ...Object.entries(ARROWHEAD_SHAPES).map(([id, { label }]) => option(id, label)),
    ];
    setTabStop(options, options.find(each => each.getAttribute('aria-selected') === 'true') ?? options[0]);
    const label = `${ENDS[end].name} arrowhead`;
    const list = buildElement(
      'div.arrowhead-list',
      {
        role: 'listbox',
        'aria-label': label,
        'data-keeps-keys': '',
        onkeydown: event => stepFocus(event, options, { ArrowUp: -1, ArrowDown: 1 }),
      },
      options,
    );
    openPopover(button, list, { label });
  };

  const ends = (['start', 'end'] as const).map(end => {
    const button: HTMLElement = buildElement('button.arrowhead-button', {
      type: 'button',
      'aria-label': `${ENDS[end].name} arrowhead`,
      'aria-haspopup': 'listbox',
      onclick: () => pickArrow(end, button),
    });
    const resize = (how: { to: number } | { by: number }, live: boolean) =>
      change({ ...(!linked && { end }), ...how }, 'Arrowhead Scale', live ? 'arrowhead-scale' : null);
    const scale = numberField({
      ariaLabel: `${ENDS[end].name} scale`,
      kind: 'percent',
      ...ARROWHEAD_SCALES,
      onCommit: (to, { live }) => resize({ to }, live),
      onStep: by => resize({ by }, true),
    });
    return { end, button, scale };
  });
  const swap = iconButton(
    'arrow-left-right',
    'Swap start and end arrowheads',
    () => app.editor && changeEach(app.editor, 'swapArrowheads', {}, 'Swap Arrowheads'),
  );
  const link = iconButton(
    'link',
    'Link start and end arrowhead scales',
    () => {
      linked = !linked;
      link.setAttribute('aria-pressed', String(linked));
    },
    { pressed: linked },
  );
  const placement = segmentedControl<Alignment>('Arrowhead alignment', ALIGNMENTS, arrowAlignValue, align => {
    arrowAlignValue = align;
    placement.set(align);
    change({ align }, 'Arrowhead Alignment');
  });

  const [start, end] = ends;
  return {
    el: buildElement(
      'div.stroke-arrows',
      propertyRow('Arrowheads', buildElement('div.arrowhead-pair', start.button, end.button, swap)),
      propertyRow('Scale', buildElement('div.arrowhead-pair', start.scale.el, end.scale.el, link)),
      propertyRow('Align', placement.el),
    ),
    refresh(editor: Editor) {
      for (const { end, button, scale } of ends) {
        const arrow = current(end);
        const shape =
          arrow && Object.hasOwn(ARROWHEAD_SHAPES, arrow.shape) ? ARROWHEAD_SHAPES[arrow.shape] : null;
        button.replaceChildren(arrowheadPreview(arrow?.shape, end));
        button.dataset.tip = `${ENDS[end].name}: ${shape?.label ?? 'None'}`;
        const { key } = ENDS[end];
        const own = commonStyleValue(editor, key) === MIXED ? eachValue(editor, key) : [arrow];
        const scales = own.flatMap(each => (each ? (each.scale ?? 100) : []));
        scale.set(scales.length ? (commonValue(scales) as number | Mixed) : 100);
      }
      arrowAlignValue = current('start')?.align ?? current('end')?.align ?? arrowAlignValue;
      placement.set(arrowAlignValue);
    },
  };
}
