import type { SelectOption } from '../../shell/ui/small-controls';

const INCH = 72;
const MM = 72 / 25.4;

/** A unit for drawings, in the order of the dialogs. */
export interface DxfUnit extends SelectOption {
  value: string;
  label: string;
  /** The size of the unit in points. */
  pt: number;
  /** The code in the file header; 0 means no unit. */
  code: number;
}

export const DXF_UNITS: readonly DxfUnit[] = [
  { value: 'mm', label: 'Millimeters', pt: MM, code: 4 },
  { value: 'cm', label: 'Centimeters', pt: 10 * MM, code: 5 },
  { value: 'm', label: 'Meters', pt: 1000 * MM, code: 6 },
  { value: 'in', label: 'Inches', pt: INCH, code: 1 },
  { value: 'ft', label: 'Feet', pt: 12 * INCH, code: 2 },
  { value: 'pt', label: 'Points', pt: 1, code: 0 },
  { value: 'px', label: 'Pixels', pt: 0.75, code: 0 },
];

/** The units by their codes in the file header. */
export const DXF_INSUNITS: Readonly<Record<number, { label: string; pt: number }>> = {
  0: { label: 'Unitless', pt: 0 },
  1: { label: 'Inches', pt: INCH },
  2: { label: 'Feet', pt: 12 * INCH },
  4: { label: 'Millimeters', pt: MM },
  5: { label: 'Centimeters', pt: 10 * MM },
  6: { label: 'Meters', pt: 1000 * MM },
  7: { label: 'Kilometers', pt: 1e6 * MM },
  8: { label: 'Microinches', pt: INCH / 1e6 },
  9: { label: 'Mils', pt: INCH / 1000 },
  10: { label: 'Yards', pt: 36 * INCH },
  13: { label: 'Microns', pt: MM / 1000 },
  14: { label: 'Decimeters', pt: 100 * MM },
  21: { label: 'US survey feet', pt: (1200_000 / 3937) * MM },
};

/** Returns an entry of `DXF_UNITS`, or the first one for an unknown value. */
export function dxfUnit(value: unknown): DxfUnit {
  return DXF_UNITS.find(unit => unit.value === value) ?? DXF_UNITS[0];
}
