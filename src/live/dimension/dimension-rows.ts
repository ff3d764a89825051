/*
 * Describes the options dialog as a table of rows and converts values between a dimension style
 * and form fields. A value goes from the style through `styleValue` to `fieldOf`, which builds its
 * field. What the form holds comes back through `readRow`, and `changedStyle` merges such values
 * into a stored style. Fields of the nested scale have dotted keys, which `styleValue` and
 * `changedStyle` must split in the same way. Blank fields read back as undefined, except in text
 * rows.
 */
import { clamp, roundTo } from '../../base/numbers';
import { MIXED } from '../../engines/paint/paint';
import { familyNames } from '../../engines/type/fonts/catalog';
import type { FormField, FormValues } from '../../shell/ui/dialog-types';
import { choices } from '../../shell/ui/small-controls';
import {
  DIMENSION_END_LABELS,
  ORIENTATION_LABELS,
  POSITION_LABELS,
  PRECISION_LABELS,
  SCALE_UNITS,
  UNIT_LABELS,
} from './dimension-labels';
import { type DimensionStyle, dimensionStyle, type StoredStyle } from './dimension-record';

type Labels = Readonly<Record<string, string>>;

/** A row of the options dialog. Keys of the drawing scale start with `scale.`. */
export type Row = {
  key: string;
  label: string;
  /** Rows with the same value are shown side by side. */
  row?: string;
  sign?: string;
  disabled?(values: FormValues): boolean;
  /** Only for radial dimensions. */
  isRadial?: true;
} & (
  | { type: 'select'; labels: Labels; isNumber?: boolean }
  | { type: 'number'; min: number; max: number; step: number }
  | { type: 'checkbox' | 'text' | 'color' }
);

/**
 * A checkbox holds a boolean, but a mixed one is shown as a list with the strings 'true' and
 * 'false', so both forms of off count. A blank choice isn't off and leaves the dependent rows
 * enabled.
 */
const isOff = (value: unknown): boolean => value === false || value === 'false';
const noScale = (values: FormValues) => isOff(values['scale.on']);
const noExtensions = (values: FormValues) => isOff(values.extension);
const fontSize = { key: 'fontSize', type: 'number', min: 1, max: 500, step: 0.5 } as const;

/** All style options, by the headings in the dialog. */
export const STYLE_ROWS: Readonly<Record<string, readonly Row[]>> = {
  Value: [
    { key: 'units', label: 'Units', type: 'select', labels: UNIT_LABELS },
    { key: 'precision', label: 'Precision', type: 'select', labels: PRECISION_LABELS, isNumber: true },
    {
      key: 'showUnits',
      label: 'Show the unit',
      type: 'checkbox',
      disabled: ({ units }) => units === 'ftin',
    },
    { key: 'scale.on', label: 'Use a drawing scale', type: 'checkbox' },
    ...(['paper', 'real'] as const).flatMap((side): Row[] => {
      const name = side === 'paper' ? 'Drawing' : 'Real';
      const shared = { row: 'Scale', disabled: noScale };
      // The drawing length and unit come first in the shared row, so the sign belongs to the real
      // length that follows them.
      const sign = side === 'real' ? '=' : undefined;
      return [
        {
          ...shared,
          key: `scale.${side}`,
          label: `${name} length`,
          sign,
          type: 'number',
          min: 0.0001,
          max: 100000,
          step: 0.25,
        },
        { ...shared, key: `scale.${side}Unit`, label: `${name} unit`, type: 'select', labels: SCALE_UNITS },
      ];
    }),
    { key: 'prefix', label: 'Prefix', type: 'text' },
    { key: 'suffix', label: 'Suffix', type: 'text' },
    { key: 'symbol', label: 'Radius and diameter symbols (R, Ø)', type: 'checkbox', isRadial: true },
  ],
  Label: [
    { key: 'fontFamily', label: 'Font', type: 'select', labels: {} },
    { ...fontSize, label: 'Size (pt)' },
    { key: 'textColor', label: 'Color', type: 'color' },
    { key: 'labelPosition', label: 'Position', type: 'select', labels: POSITION_LABELS },
    { key: 'labelOrientation', label: 'Orientation', type: 'select', labels: ORIENTATION_LABELS },
  ],
  Lines: [
    { key: 'lineColor', label: 'Color', type: 'color' },
    { key: 'lineWidth', label: 'Weight (pt)', type: 'number', min: 0.1, max: 50, step: 0.25 },
    { key: 'ends', label: 'Ends', type: 'select', labels: DIMENSION_END_LABELS },
    { key: 'endSize', label: 'End size (pt)', type: 'number', min: 1, max: 100, step: 0.5 },
    { key: 'extension', label: 'Extension lines', type: 'checkbox' },
    ...['extGap', 'extOvershoot'].map(
      (key): Row => ({
        key,
        label: key === 'extGap' ? 'Gap from object (pt)' : 'Past the line (pt)',
        type: 'number',
        min: 0,
        max: 500,
        step: 0.25,
        disabled: noExtensions,
      }),
    ),
    { key: 'centerMark', label: 'Center mark (radial)', type: 'checkbox', isRadial: true },
  ],
};

/** Returns the value of a row, rounded as the dialog shows it. */
export function styleValue(style: DimensionStyle, { key, type }: Row): unknown {
  // `scale.paper` gives `scale` and `paper`, while a plain key such as `units` leaves `inner`
  // undefined.
  const [field, inner] = key.split('.');
  const value = (style as unknown as FormValues)[field];
  const found = inner ? (value as FormValues)[inner] : value;
  return type === 'number' ? roundTo(Number(found), 4) : found;
}

/**
 * Returns a complete style with the changes applied. Changing a color removes its inks and its link to a
 * swatch.
 */
export function changedStyle(stored: StoredStyle, changes: readonly [string, unknown][]): DimensionStyle {
  // This is a copy, including its scale, so neither the stored style nor the shared defaults are
  // changed below.
  const style = dimensionStyle(stored) as unknown as FormValues;
  for (const [key, value] of changes) {
    const [field, inner] = key.split('.');
    style[field] = inner ? { ...(style[field] as object), [inner]: value } : value;
    // The old inks and swatch link would no longer match the new color. They go even if the color
    // is set to its current value, so pass only rows that were really changed.
    if (field === 'lineColor' || field === 'textColor') delete style[`${field}Fields`];
  }
  return style as unknown as DimensionStyle;
}

const MIXED_CHOICE = { value: '', label: '' };

/** Returns the form field for a row. Mixed values are blank. */
export function fieldOf(row: Row, value: unknown): FormField {
  const { key, label, disabled } = row;
  const isMixed = value === MIXED;
  // Also serves the font row and mixed checkboxes. The blank choice exists only while values
  // differ, so a uniform value can't be cleared.
  const list = (labels: Labels): FormField => ({
    key,
    label,
    row: row.row,
    disabled,
    type: 'select',
    value: isMixed ? '' : String(value),
    options: isMixed ? [MIXED_CHOICE, ...choices(labels)] : choices(labels),
  });
  // The table has no labels for fonts, because the families are looked up when the field is built.
  if (key === 'fontFamily') return list(fontLabels(isMixed ? '' : String(value)));
  if (row.type === 'select') return list(row.labels);
  // Invalid and out-of-range numbers are corrected when the field is read.
  if (row.type === 'number') return { ...row, value: isMixed ? null : value, accepts: () => true };
  if (!isMixed) return { ...row, value };
  // A mixed checkbox becomes a list because it needs a third, blank state. A mixed color becomes a
  // text field, which can be empty.
  return row.type === 'checkbox'
    ? list({ true: 'Yes', false: 'No' })
    : { key, label, type: 'text', value: '' };
}

/** Returns the available font families. Adds the current one if it is missing. */
function fontLabels(used: string): Labels {
  const names = familyNames();
  // A missing family goes first, so that the list can still show the font in use. Mixed values
  // pass an empty string and add nothing.
  const all = used && !names.includes(used) ? [used, ...names] : names;
  return Object.fromEntries(all.map(name => [name, name]));
}

/** Returns the value of a field, or undefined if it is blank or invalid. */
export function readRow(row: Row, given: unknown): unknown {
  // Empty text is a real value, for example to remove a prefix.
  if (given === undefined || given === '') return row.type === 'text' && given === '' ? '' : undefined;
  switch (row.type) {
    case 'checkbox':
      return given === true || given === 'true';
    case 'select':
      // `fieldOf` turns the values of lists into strings, so a precision of '2' has to become the
      // number 2 again.
      return row.isNumber ? Number(given) : given;
    case 'number':
      // A font size of 600 becomes 500, while the null of a blank mixed field gives undefined.
      return typeof given === 'number' && Number.isFinite(given) ? clamp(given, row.min, row.max) : undefined;
    case 'color':
      return /^#[0-9a-f]{6}$/i.test(String(given)) ? given : undefined;
    default:
      return given;
  }
}
