import { roundTo } from '../../base/numbers';

export interface Unit {
  label: string;
  /** Points in one unit. */
  factor: number;
  /** The unit's own precision in decimals. */
  digits: number;
}

/** The units of lengths, in the order in which selectors list them. Documents themselves are always in points. */
export const UNITS: Readonly<Record<string, Unit>> = {
  pt: { label: 'Points', factor: 1, digits: 3 },
  px: { label: 'Pixels', factor: 1, digits: 2 },
  in: { label: 'Inches', factor: 72, digits: 4 },
  mm: { label: 'Millimeters', factor: 72 / 25.4, digits: 3 },
  cm: { label: 'Centimeters', factor: 72 / 2.54, digits: 4 },
  pc: { label: 'Picas', factor: 12, digits: 3 },
};

/** `bareUnit` is the unit of numbers typed without one; null stands for the field's own. */
export const unitOptions: { bareUnit: string | null } = { bareUnit: null };

const factorOf = (unit: string): number => (Object.hasOwn(UNITS, unit) ? UNITS[unit]!.factor : 1);

/** A length in points as text in a unit: "35.278 mm". An unknown unit counts as points and keeps its name. */
export function formatLength(
  points: number,
  unit = 'pt',
  { suffix = true, digits }: { suffix?: boolean; digits?: number } = {},
): string {
  const known = Object.hasOwn(UNITS, unit) ? UNITS[unit]! : UNITS.pt!;
  const value = roundTo(points / factorOf(unit), digits ?? Math.min(known.digits, 3));
  return suffix ? `${value} ${unit}` : String(value);
}

/** A typed length in points, or NaN. It may mix units and arithmetic: "1in + 2mm", "3p6", "(10+2)/3". */
export function parseLength(text: string, unit = 'pt'): number {
  return evaluate(text, {
    picaPoints: true,
    valueOf: (value, written) => {
      if (!written) return value * factorOf(unitOptions.bareUnit ?? unit);
      if (written === '"' || written.startsWith('in')) return value * 72;
      return value * factorOf(written);
    },
  });
}

/** The plain number of a typed expression, or NaN; units are read over. */
export function evaluateExpression(text: string): number {
  return evaluate(text, { picaPoints: false, valueOf: value => value });
}

interface Reading {
  /** Whether the digits after "p" are points, as in "3p6". */
  picaPoints: boolean;
  valueOf(value: number, unit: string | undefined): number;
}

type Token = number | string;

const NUMBER = /(\d+(?:\.\d*)?|\.\d+)(?:\s*(pt|px|inches|inch|in|"|mm|cm|pc|p(?=\d)|deg|°|%))?/y;
const PICA_POINTS = /\d+(?:\.\d*)?/y;

function tokenize(text: string, reading: Reading): Token[] | null {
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
      const value = Number(number[1]);
      const picas = number[2] === 'p' && reading.picaPoints;
      tokens.push(picas ? value * 12 + Number(take(PICA_POINTS)![0]) : reading.valueOf(value, number[2]));
    } else {
      const operator = take(/[+\-*/()]/y);
      if (!operator) return null;
      tokens.push(operator[0]);
    }
  }
}

/** Recursive descent with the usual precedence; a parenthesis left open at the end is closed. */
function evaluate(text: string, reading: Reading): number {
  const tokens = tokenize(text, reading);
  if (!tokens?.length) return Number.NaN;
  let next = 0;

  const sum = (): number => {
    let value = product();
    while (tokens[next] === '+' || tokens[next] === '-') {
      value = tokens[next++] === '+' ? value + product() : value - product();
    }
    return value;
  };
  const product = (): number => {
    let value = factor();
    while (tokens[next] === '*' || tokens[next] === '/') {
      value = tokens[next++] === '*' ? value * factor() : value / factor();
    }
    return value;
  };
  const factor = (): number => {
    let sign = 1;
    while (tokens[next] === '-' || tokens[next] === '+') if (tokens[next++] === '-') sign = -sign;
    const token = tokens[next++];
    if (typeof token === 'number') return sign * token;
    if (token !== '(') return Number.NaN;
    const value = sum();
    if (tokens[next] === ')') next++;
    else if (next < tokens.length) return Number.NaN;
    return sign * value;
  };

  const value = sum();
  return next >= tokens.length && Number.isFinite(value) ? value : Number.NaN;
}
