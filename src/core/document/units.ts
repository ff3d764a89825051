import { roundTo } from '../../base/numbers';

export interface Unit {
  label: string;
  /** Points in one unit. */
  factor: number;
  /** The unit's own precision in decimals. */
  digits: number;
}

/** The units of length, in the order of selectors. Documents always store points. */
export const UNITS: Readonly<Record<string, Unit>> = {
  pt: { label: 'Points', factor: 1, digits: 3 },
  px: { label: 'Pixels', factor: 1, digits: 2 },
  in: { label: 'Inches', factor: 72, digits: 4 },
  mm: { label: 'Millimeters', factor: 72 / 25.4, digits: 3 },
  cm: { label: 'Centimeters', factor: 72 / 2.54, digits: 4 },
  pc: { label: 'Picas', factor: 12, digits: 3 },
};

/** Converts millimeters to points without rounding, so that paper sizes are read back exactly. */
export const mmToPt = (mm: number): number => (mm * 72) / 25.4;

/** `bareUnit` is the unit of numbers typed without one; null means the unit of the field. */
export const unitOptions: { bareUnit: string | null } = { bareUnit: null };

const factorOf = (unit: string): number => (Object.hasOwn(UNITS, unit) ? UNITS[unit].factor : 1);

/**
 * Formats a length in points in another unit, such as "35.278 mm". An unknown unit counts as points and keeps
 * its name.
 */
export function formatLength(
  points: number,
  unit = 'pt',
  { suffix = true, digits }: { suffix?: boolean; digits?: number } = {},
): string {
  const known = Object.hasOwn(UNITS, unit) ? UNITS[unit] : UNITS.pt;
  const value = roundTo(points / factorOf(unit), digits ?? Math.min(known.digits, 3));
  return suffix ? `${value} ${unit}` : String(value);
}

/**
 * Parses a typed length. Returns points, or NaN if it is invalid. Units and arithmetic can be mixed: "1in +
 * 2mm", "3p6", "2*50mm". A number without a unit is a length if it stands alone or is added to one, and a
 * factor if it multiplies or divides.
 */
export function parseLength(text: string, unit = 'pt'): number {
  return evaluate(text, { lengths: true, bareFactor: factorOf(unitOptions.bareUnit ?? unit) });
}

/** Returns the value of a typed expression, or NaN if it is invalid. Ignores units. */
export function evaluateExpression(text: string): number {
  return evaluate(text, { lengths: false, bareFactor: 1 });
}

interface Reading {
  /** Whether units count, including the points after the picas in "3p6". */
  lengths: boolean;
  /** Points per unit of a number typed without a unit. */
  bareFactor: number;
}

/** A length in points, or a number that hasn't been combined with a unit yet. */
interface Quantity {
  value: number;
  bare: boolean;
  /** Points in the unit that it was typed with. */
  unit?: number;
}

type Token = Quantity | string;

const NUMBER = /(\d+(?:\.\d*)?|\.\d+)(?:\s*(pt|px|inches|inch|in|"|mm|cm|pc|p(?=\d)|deg|°|%))?/y;
const PICA_POINTS = /\d+(?:\.\d*)?/y;

/** Whether the user's language writes 1000 as "1,000". */
const groupsByComma = (): boolean =>
  new Intl.NumberFormat(globalThis.navigator?.language).format(0.5)[1] === '.';

/** Treats a comma between digits as a decimal point, unless it separates thousands in the user's language. */
function withPoints(text: string): string {
  return text.replace(/\d+(?:,\d+)+(?:\.\d*)?/g, number => {
    const isGrouped =
      /^[1-9]\d{0,2}(,\d{3})+(\.|$)/.test(number) && (groupsByComma() || /,.*[,.]/.test(number));
    return isGrouped ? number.replaceAll(',', '') : number.replace(',', '.');
  });
}

function tokenize(typed: string, reading: Reading): Token[] | null {
  const text = withPoints(typed);
  const tokens: Token[] = [];
  let at = 0;
  const take = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at;
    const match = pattern.exec(text);
    if (match) at += match[0].length;
    return match;
  };
  for (;;) {
    take(/\s*/y);
    if (at >= text.length) return tokens;
    const number = take(NUMBER);
    if (number) {
      const [value, unit] = [Number(number[1]), reading.lengths && number[2]];
      if (!unit) tokens.push({ value, bare: true });
      else if (unit === 'p') tokens.push({ value: value * 12 + Number(take(PICA_POINTS)![0]), bare: false });
      else {
        const points = /^(in|")/.test(unit) ? 72 : factorOf(unit);
        tokens.push({ value: value * points, bare: false, unit: points });
      }
    } else {
      const operator = take(/[+\-*/()]/y);
      if (!operator) return null;
      tokens.push(operator[0]);
    }
  }
}

/** Parses by recursive descent with the usual precedence. Missing parentheses at the end are added. */
function evaluate(text: string, reading: Reading): number {
  const tokens = tokenize(text, reading);
  if (!tokens?.length) return Number.NaN;
  let next = 0;
  const inPoints = ({ value, bare }: Quantity): number => (bare ? value * reading.bareFactor : value);

  const sum = (): Quantity => {
    let left = product();
    while (tokens[next] === '+' || tokens[next] === '-') {
      const sign = tokens[next++] === '+' ? 1 : -1;
      const right = product();
      if (left.bare && right.bare) left = { value: left.value + sign * right.value, bare: true };
      else left = { value: inPoints(left) + sign * inPoints(right), bare: false };
    }
    return left;
  };
  const product = (): Quantity => {
    let left = factor();
    while (tokens[next] === '*' || tokens[next] === '/') {
      const multiplies = tokens[next++] === '*';
      const right = factor();
      if (multiplies) left = { value: left.value * right.value, bare: left.bare && right.bare };
      else if (right.bare) left = { value: left.value / right.value, bare: left.bare };
      // "1/2 in" is half an inch.
      else if (left.bare && right.unit)
        left = { value: (left.value * right.unit ** 2) / right.value, bare: false };
      // Dividing a length by a length gives a plain number.
      else left = { value: inPoints(left) / right.value, bare: true };
    }
    return left;
  };
  const factor = (): Quantity => {
    let sign = 1;
    while (tokens[next] === '-' || tokens[next] === '+') if (tokens[next++] === '-') sign = -sign;
    const token = tokens[next++];
    if (typeof token === 'object') return { ...token, value: sign * token.value };
    if (token !== '(') return { value: Number.NaN, bare: true };
    const { value, bare } = sum();
    if (tokens[next] === ')') next++;
    else if (next < tokens.length) return { value: Number.NaN, bare };
    return { value: sign * value, bare };
  };

  const value = inPoints(sum());
  return next >= tokens.length && Number.isFinite(value) ? value : Number.NaN;
}

/** Returns a zoom factor as a percentage. */
export const zoomText = (zoom: number): string => `${roundTo(zoom * 100, 2)}%`;

/**
 * Parses a typed zoom level. If it isn't a valid expression, as in "150x", the number at its start counts.
 */
export const typedZoom = (text: string): number =>
  (evaluateExpression(text) || Number.parseFloat(text)) / 100;
