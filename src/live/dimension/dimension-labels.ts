/*
 * Maps the stored values of dimension settings to the labels shown for them. The two unit tables
 * are derived from `DIMENSION_UNITS`, so a unit added there appears in both without further
 * changes.
 */
import { DIMENSION_UNITS } from './value-text';

/** Labels for the options of dimensions. */
type Labels = Readonly<Record<string, string>>;

export const UNIT_LABELS: Labels = {
  auto: 'Document / Scale',
  ...Object.fromEntries(Object.entries(DIMENSION_UNITS).map(([key, { label }]) => [key, label])),
};
/** Units for drawing scales. */
export const SCALE_UNITS: Labels = Object.fromEntries(
  Object.entries(DIMENSION_UNITS)
    .filter(([key]) => key !== 'ftin' && key !== 'px')
    .map(([key, { abbreviation }]) => [key, abbreviation]),
);
export const PRECISION_LABELS: Labels = { 0: '1', 1: '0.1', 2: '0.01', 3: '0.001', 4: '0.0001' };
export const POSITION_LABELS = {
  above: 'Above the line',
  center: 'In the line',
  below: 'Below the line',
} as const;
export const ORIENTATION_LABELS: Labels = { aligned: 'Along the line', horizontal: 'Horizontal' };
/**
 * `setDimensionMeasure` accepts only the keys listed here as the `orient` of a linear dimension.
 * `rotated` is missing on purpose of that check, and the options dialog adds it where needed.
 */
export const LINEAR_LABELS: Labels = { aligned: 'Aligned', horizontal: 'Horizontal', vertical: 'Vertical' };
export const RADIAL_LABELS: Labels = { radius: 'Radius', diameter: 'Diameter' };
export const DIMENSION_END_LABELS: Labels = {
  arrow: 'Filled Arrow',
  open: 'Open Arrow',
  tick: 'Tick',
  dot: 'Dot',
  none: 'None',
};
