import { clamp } from '../../base/numbers';
import type { DimensionNode, DimensionStyle } from './dimension-record';

export interface DimensionUnit {
  label: string;
  abbreviation: string;
  /** The length of one unit in points. */
  points: number;
}

/** Units for dimensions. Includes units for buildings, which documents don't have. */
export const DIMENSION_UNITS: Readonly<Record<string, DimensionUnit>> = {
  pt: { label: 'Points', abbreviation: 'pt', points: 1 },
  px: { label: 'Pixels', abbreviation: 'px', points: 1 },
  pc: { label: 'Picas', abbreviation: 'pc', points: 12 },
  in: { label: 'Inches', abbreviation: 'in', points: 72 },
  ft: { label: 'Feet', abbreviation: 'ft', points: 864 },
  ftin: { label: 'Feet & Inches', abbreviation: '', points: 864 },
  yd: { label: 'Yards', abbreviation: 'yd', points: 2592 },
  mm: { label: 'Millimeters', abbreviation: 'mm', points: 72 / 25.4 },
  cm: { label: 'Centimeters', abbreviation: 'cm', points: 72 / 2.54 },
  m: { label: 'Meters', abbreviation: 'm', points: 7200 / 2.54 },
};

const isUnit = (unit: string) => Object.hasOwn(DIMENSION_UNITS, unit);

/** Returns the unit for the labels of a style. */
export function dimensionUnit({ units, scale }: DimensionStyle, documentUnits = 'pt'): string {
  const wanted = [units === 'auto' ? '' : units, scale.on ? scale.realUnit : '', documentUnits];
  return wanted.find(isUnit) ?? 'pt';
}

/** Converts a length in the drawing to a real length. */
function applyDrawingScale(length: number, { scale }: DimensionStyle): number {
  if (!scale.on) return length;
  const inPoints = (value: number, unit: string) =>
    (Number(value) || 0) * (isUnit(unit) ? DIMENSION_UNITS[unit].points : 1);
  const paper = inPoints(scale.paper, scale.paperUnit);
  return paper > 0 ? (length / paper) * inPoints(scale.real, scale.realUnit) : length;
}

/** Rounds half up. Rounds twice, so that floating-point errors don't make equal lengths read differently. */
function roundTo(value: number, digits: number): number {
  const factor = 10 ** digits;
  return Math.round(Math.round(value * factor * 1000) / 1000) / factor;
}

export function formatDimensionNumber(value: number, precision = 2): string {
  const digits = clamp(Math.round(precision), 0, 6);
  const text = roundTo(value, digits).toFixed(digits);
  return /^-[0.]+$/.test(text) ? text.slice(1) : text;
}

/** Formats a length in points. */
export function formatDimensionLength(length: number, style: DimensionStyle, documentUnits = 'pt'): string {
  const unit = dimensionUnit(style, documentUnits);
  const value = applyDrawingScale(length, style);
  if (unit === 'ftin') return feetAndInches(value, clamp(Math.round(style.precision), 0, 4));
  const { points, abbreviation } = DIMENSION_UNITS[unit];
  const number = formatDimensionNumber(value / points, style.precision);
  return style.showUnits && abbreviation ? `${number} ${abbreviation}` : number;
}

function formatDimensionAngle(degrees: number, { precision }: DimensionStyle): string {
  return `${formatDimensionNumber(degrees, precision)}°`;
}

/** Returns the text of a label. `value` is in degrees for angles, otherwise in points. */
export function dimensionText(
  { kind, orient }: Pick<DimensionNode, 'kind' | 'orient'>,
  value: number,
  style: DimensionStyle,
  documentUnits?: string,
): string {
  const measure =
    kind === 'angular'
      ? formatDimensionAngle(value, style)
      : formatDimensionLength(value, style, documentUnits);
  const symbol = kind === 'radial' && style.symbol ? (orient === 'diameter' ? 'Ø' : 'R') : '';
  return symbol + style.prefix + measure + style.suffix;
}

function feetAndInches(points: number, digits: number): string {
  const inches = Math.abs(points) / 72;
  let feet = Math.floor(inches / 12 + 1e-9);
  let rest = roundTo(inches - 12 * feet, digits);
  if (rest >= 12) {
    feet++;
    rest -= 12;
  }
  return `${points < 0 ? '-' : ''}${feet}' ${formatDimensionNumber(rest, digits)}"`;
}
