/*
 * Builds the Properties controls for selected dimensions once and returns them with a `refresh`
 * that fills them from the selection. Input takes the opposite path: `set` and `resize` give
 * `changeDimensions` a function that merges one change into the style of a dimension, so that
 * selected dimensions keep their other differences. The controls start without values and show the
 * selection only after `refresh` has run. Where dimensions disagree, a control gets null, or MIXED
 * for the font size.
 */
import { clamp } from '../../base/numbers';
import { commonValue } from '../../editing/operations/apply-paint';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { choices, propertyRow, selectField } from '../../shell/ui/small-controls';
import { commandButtons } from '../live-section';
import { selectedDimensions } from './dimension-choices';
import { changeDimensions, setDimensionMeasure } from './dimension-commands';
import {
  DIMENSION_END_LABELS,
  LINEAR_LABELS,
  POSITION_LABELS,
  PRECISION_LABELS,
  RADIAL_LABELS,
  UNIT_LABELS,
} from './dimension-labels';
import { type DimensionStyle, dimensionStyle } from './dimension-record';
import { dimensionGeometry } from './held-points';
import { DIMENSION_UNITS, dimensionUnit } from './value-text';

/** The section for selected dimensions in the Properties panel. */
export function dimensionSection(app: App): SectionContent {
  // The editor is read at the time of the change, because the controls are built only once and the
  // app may have no editor by then.
  const set = (change: Partial<DimensionStyle>): void => {
    const { editor } = app;
    if (editor)
      changeDimensions(editor, 'Dimension Options', (_, style) => ({ dim: { ...style, ...change } }));
  };
  // Takes a function instead of a size, so that a step starts from each dimension's own size: with
  // sizes 9 and 12, a step of 0.5 gives 9.5 and 12.5.
  const resize = (sizeOf: (before: number) => number, coalesce: string | null): void => {
    const { editor } = app;
    if (!editor) return;
    changeDimensions(
      editor,
      'Dimension Font Size',
      (_, style) => ({ dim: { ...style, fontSize: sizeOf(style.fontSize) } }),
      coalesce,
    );
  };
  // The values of a list are strings, but the style stores the precision as a number.
  const list = (key: 'units' | 'precision' | 'ends', label: string, labels: Record<string, string>) =>
    selectField(label, choices(labels), null, value =>
      set({ [key]: key === 'precision' ? Number(value) : value }),
    );

  const value = buildElement('output', { 'aria-live': 'polite' });
  const measure = selectField(
    'Measure',
    choices({ ...LINEAR_LABELS, ...RADIAL_LABELS }),
    null,
    orient => app.editor && setDimensionMeasure(app.editor, orient),
  );
  const measureRow = propertyRow('Measure', measure.el);
  const units = list('units', 'Units', UNIT_LABELS);
  const precision = list('precision', 'Precision', PRECISION_LABELS);
  const ends = list('ends', 'Ends', DIMENSION_END_LABELS);
  const label = segmentedControl<DimensionStyle['labelPosition']>(
    'Label',
    [
      { value: 'above', label: POSITION_LABELS.above, text: 'Above' },
      { value: 'center', label: POSITION_LABELS.center, text: 'In line' },
      { value: 'below', label: POSITION_LABELS.below, text: 'Below' },
    ],
    null,
    labelPosition => set({ labelPosition }),
  );
  const fontSize = numberField({
    label: 'Font size',
    kind: 'number',
    min: 1,
    max: 500,
    step: 0.5,
    // A typed size replaces all sizes, whatever they were before. Only live changes share the
    // `dim-size` key with the steps; a final commit passes null.
    onCommit: (size, { live }) => resize(() => size, live ? 'dim-size' : null),
    // Each size is limited after the step is added, so a step down from 1 stays at 1 while larger
    // sizes still shrink.
    onStep: by => resize(size => clamp(size + by, 1, 500), 'dim-size'),
  });
  const note = buildElement('p.section-note');
  const buttons = commandButtons(
    app,
    { 'dimension.options': 'Options…', 'dimension.detach': 'Detach', 'object.expand': 'Expand' },
    ['dimension.detach'],
  );

  const refresh = (): void => {
    const { editor } = app;
    const dimensions = selectedDimensions(editor);
    // Without selected dimensions, the controls keep what they showed last, and the code below can
    // rely on `first`.
    if (!editor || !dimensions.length) return;
    const { doc } = editor;
    const [first, ...others] = dimensions;
    const styles = dimensions.map(({ dim }) => dimensionStyle(dim));
    const common = <Key extends keyof DimensionStyle>(key: Key) => {
      const shared = commonValue(styles.map(style => style[key]));
      return shared === MIXED ? null : (shared as DimensionStyle[Key]);
    };
    const text = others.length ? `${dimensions.length} dimensions` : dimensionGeometry(doc, first).text;
    // The output is a live region, so writing the same text again could make screen readers repeat
    // it.
    if (value.textContent !== text) value.textContent = text;

    // Angles have no choice of measure, and the choices of linear and radial dimensions don't fit
    // each other, so the row is hidden for angles and for selections of several kinds.
    measureRow.hidden = first.kind === 'angular' || others.some(({ kind }) => kind !== first.kind);
    // The list holds the choices of both kinds, and those that don't fit the selected kind are
    // disabled.
    for (const option of measure.el.options)
      option.disabled = !(option.value in (first.kind === 'radial' ? RADIAL_LABELS : LINEAR_LABELS));
    const orient = commonValue(dimensions.map(({ orient }) => orient));
    measure.set(orient === MIXED ? null : (orient as string));
    units.set(common('units'));
    precision.set(common('precision'));
    ends.set(common('ends'));
    label.set(common('labelPosition'));
    fontSize.set(common('fontSize') ?? MIXED);
    note.textContent = readingNote(styles[0], doc.root.units);
    buttons.refresh();
  };

  const el = buildElement(
    'div.live-controls',
    propertyRow('Value', value),
    measureRow,
    propertyRow('Units', units.el),
    propertyRow('Precision', precision.el),
    propertyRow('Label', label.el),
    propertyRow('Ends', ends.el),
    fontSize.el,
    note,
    buttons.el,
  );
  return { el, refresh };
}

/** Describes the units and the scale of a dimension. */
function readingNote(style: DimensionStyle, documentUnits: string): string {
  const unit = DIMENSION_UNITS[dimensionUnit(style, documentUnits)].label;
  const { on, paper, paperUnit, real, realUnit } = style.scale;
  if (!on) return `Shown in ${unit.toLowerCase()}`;
  // A unit key without an entry gives an empty string, so the note stays readable instead of
  // showing `undefined`.
  const name = (key: string) => DIMENSION_UNITS[key]?.abbreviation ?? '';
  return `Scale ${paper} ${name(paperUnit)} = ${real} ${name(realUnit)} · ${unit}`;
}
