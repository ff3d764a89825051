import type { NodePatch } from '../../core/document/node';
import { MIXED } from '../../paint/model/paint';
import type { App } from '../../shell/app/app';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import { previewForm } from '../../shell/ui/preview-form';
import { commonValue } from '../../tools/operations/apply-paint';
import { newDimensionStyle } from './dimension-choices';
import {
  type DimensionNode,
  type DimensionStyle,
  dimensionStyle,
  type StoredStyle,
} from './dimension-record';
import { DIMENSION_UNITS } from './value-text';

type Labels = Readonly<Record<string, string>>;

const UNIT_LABELS: Labels = {
  auto: 'Document / Scale',
  ...Object.fromEntries(Object.entries(DIMENSION_UNITS).map(([key, { label }]) => [key, label])),
};
const SCALE_UNITS: Labels = Object.fromEntries(
  Object.entries(DIMENSION_UNITS)
    .filter(([key]) => key !== 'ftin' && key !== 'px')
    .map(([key, { abbreviation }]) => [key, abbreviation]),
);
const PRECISION: Labels = { 0: '1', 1: '0.1', 2: '0.01', 3: '0.001', 4: '0.0001' };
const POSITIONS: Labels = { above: 'Above the line', center: 'In the line', below: 'Below the line' };
const ENDS: Labels = { arrow: 'Filled Arrow', open: 'Open Arrow', tick: 'Tick', dot: 'Dot', none: 'None' };

/** One value of a style as the dialog asks for it; those of the drawing scale begin with `scale.`. */
type Row =
  | { key: string; label: string; type: 'select'; labels: Labels; isNumber?: boolean }
  | { key: string; label: string; type: 'number'; min: number; max: number }
  | { key: string; label: string; type: 'checkbox' | 'text' | 'color' };

const number = (key: string, label: string, min: number, max: number): Row => ({
  key,
  label,
  type: 'number',
  min,
  max,
});

const GROUPS: Readonly<Record<string, readonly Row[]>> = {
  Value: [
    { key: 'units', label: 'Units', type: 'select', labels: UNIT_LABELS },
    { key: 'precision', label: 'Precision', type: 'select', labels: PRECISION, isNumber: true },
    { key: 'showUnits', label: 'Show the unit', type: 'checkbox' },
    { key: 'scale.on', label: 'Use a drawing scale', type: 'checkbox' },
    number('scale.paper', 'Drawing length', 0.0001, 100000),
    { key: 'scale.paperUnit', label: 'Drawing unit', type: 'select', labels: SCALE_UNITS },
    number('scale.real', 'Real length', 0.0001, 100000),
    { key: 'scale.realUnit', label: 'Real unit', type: 'select', labels: SCALE_UNITS },
    { key: 'prefix', label: 'Prefix', type: 'text' },
    { key: 'suffix', label: 'Suffix', type: 'text' },
    { key: 'symbol', label: 'Radius and diameter symbols (R, Ø)', type: 'checkbox' },
  ],
  Label: [
    { key: 'fontFamily', label: 'Font', type: 'text' },
    number('fontSize', 'Size (pt)', 1, 500),
    { key: 'textColor', label: 'Color', type: 'color' },
    { key: 'labelPosition', label: 'Position', type: 'select', labels: POSITIONS },
    {
      key: 'labelOrientation',
      label: 'Orientation',
      type: 'select',
      labels: { aligned: 'Along the line', horizontal: 'Horizontal' },
    },
  ],
  Lines: [
    { key: 'lineColor', label: 'Color', type: 'color' },
    number('lineWidth', 'Weight (pt)', 0.1, 50),
    { key: 'ends', label: 'Ends', type: 'select', labels: ENDS },
    number('endSize', 'End size (pt)', 1, 100),
    { key: 'extension', label: 'Extension lines', type: 'checkbox' },
    number('extGap', 'Gap from object (pt)', 0, 500),
    number('extOvershoot', 'Past the line (pt)', 0, 500),
    { key: 'centerMark', label: 'Center mark (radial)', type: 'checkbox' },
  ],
};
const ROWS = Object.values(GROUPS).flat();

/**
 * Asks how the given dimensions look and read, or new ones. Values in which the given ones differ show nothing, and only
 * what is changed in the dialog is written, so that all else stays as different as it is.
 */
export async function openDimensionOptions(app: App, dimensions: readonly DimensionNode[]): Promise<void> {
  const doc = app.editor?.doc;
  if (!doc) return;
  const styles = dimensions.length
    ? dimensions.map(({ dim }) => dimensionStyle(dim))
    : [newDimensionStyle(app, doc)];
  const shown = new Map(
    ROWS.map(row => [row.key, commonValue(styles.map(style => styleValue(style, row.key)))]),
  );
  const fields = Object.entries(GROUPS).flatMap(([label, rows]): FormField[] => [
    { label, type: 'heading' },
    ...rows.map(row => fieldOf(row, shown.get(row.key))),
  ]);
  const changesIn = (values: FormValues) =>
    ROWS.flatMap((row): [string, unknown][] => {
      const value = readRow(row, values[row.key]);
      // Nothing was typed where the values differ.
      if (value === '' && shown.get(row.key) === MIXED) return [];
      return value === undefined || value === shown.get(row.key) ? [] : [[row.key, value]];
    });
  const remember = (values: FormValues) => {
    const changes = changesIn(values).filter(([key]) => !/^(scale|prefix|suffix)/.test(key));
    app.prefs.set('dimensionOptions', {
      ...app.prefs.get('dimensionOptions'),
      ...Object.fromEntries(changes),
    });
  };
  if (!dimensions.length) {
    await app.dialogs.form({ title: 'Dimension Options (New Dimensions)', fields, remember });
    return;
  }
  await previewForm(app, doc, {
    title: 'Dimension Options',
    fields,
    describes: true,
    remember,
    apply(values) {
      const changes = changesIn(values);
      if (!changes.length) return;
      for (const { id } of dimensions) {
        const node = doc.get(id) as DimensionNode | undefined;
        if (node) doc.update(id, { dim: changedStyle(node.dim, changes) } as NodePatch);
      }
    },
  });
}

function styleValue(style: DimensionStyle, key: string): unknown {
  const [field, inner] = key.split('.');
  const value = (style as unknown as FormValues)[field];
  return inner ? (value as FormValues)[inner] : value;
}

/** The whole style with other values. A colour that was typed is no ink and follows no swatch. */
export function changedStyle(stored: StoredStyle, changes: readonly [string, unknown][]): DimensionStyle {
  const style = dimensionStyle(stored) as unknown as FormValues;
  for (const [key, value] of changes) {
    const [field, inner] = key.split('.');
    style[field] = inner ? { ...(style[field] as object), [inner]: value } : value;
    if (field === 'lineColor' || field === 'textColor') delete style[`${field}Fields`];
  }
  return style as unknown as DimensionStyle;
}

const MIXED_CHOICE = { value: '', label: '' };

function fieldOf(row: Row, value: unknown): FormField {
  const { key, label } = row;
  const isMixed = value === MIXED;
  const choices = (labels: Labels) =>
    Object.entries(labels).map(([key, text]) => ({ value: key, label: text }));
  if (row.type === 'select') {
    const options = isMixed ? [MIXED_CHOICE, ...choices(row.labels)] : choices(row.labels);
    return { key, label, type: 'select', value: isMixed ? '' : String(value), options };
  }
  if (!isMixed) return { ...row, value };
  if (row.type !== 'checkbox') return { key, label, type: 'text', value: '' };
  return {
    key,
    label,
    type: 'select',
    value: '',
    options: [MIXED_CHOICE, ...choices({ true: 'Yes', false: 'No' })],
  };
}

/** What a field says; undefined where it shows nothing or no such value. */
function readRow(row: Row, given: unknown): unknown {
  if (given === undefined || given === '') return row.type === 'text' && given === '' ? '' : undefined;
  switch (row.type) {
    case 'checkbox':
      return given === true || given === 'true';
    case 'select':
      return row.isNumber ? Number(given) : given;
    case 'number': {
      const value = Number(given);
      return Number.isFinite(value) ? Math.min(Math.max(value, row.min), row.max) : undefined;
    }
    case 'color':
      return /^#[0-9a-f]{6}$/i.test(String(given)) ? given : undefined;
    default:
      return given;
  }
}
