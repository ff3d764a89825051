import { clamp } from '../../base/numbers';

/** User units per unit of length; 96 per inch. */
export const LENGTH_UNITS: Readonly<Record<string, number>> = {
  px: 1,
  pt: 96 / 72,
  pc: 16,
  in: 96,
  mm: 96 / 25.4,
  cm: 96 / 2.54,
  q: 96 / 101.6,
};

const LENGTH =
  /^\s*([+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?)(?:\s*(px|pt|pc|in|mm|cm|q|em|ex|ch|rem|%))?\s*$/i;
const SUM = /^\s*calc\(([^()]*)\)\s*$/i;
const NUMBERS = /[+-]?(?:\d+(?:\.\d*)?|\.\d+)(?:e[+-]?\d+)?/gi;

/**
 * Parses a length and returns it in user units. `ref` is the length of 100%. Returns `fallback` for an
 * invalid value.
 */
export function svgLength(
  value: string | number | null | undefined,
  { ref = 100, fontSize = 16, fallback = 0 } = {},
): number {
  const [, digits, unit = 'px'] = LENGTH.exec(String(value ?? '')) ?? [];
  const number = Number(digits ?? Number.NaN);
  if (!Number.isFinite(number)) {
    // In `calc()`, signs between lengths have spaces around them.
    const sum = SUM.exec(String(value ?? ''))?.[1].replace(/([+-])\s+/g, '$1');
    const parts = sum?.trim().split(/\s+/) ?? [];
    const lengths = parts.map(part => svgLength(part, { ref, fontSize, fallback: Number.NaN }));
    const total = lengths.reduce((all, length) => all + length, 0);
    return lengths.length && Number.isFinite(total) ? total : fallback;
  }
  switch (unit.toLowerCase()) {
    case '%':
      return (number / 100) * ref;
    case 'em':
    case 'rem':
      return number * fontSize;
    case 'ex':
    case 'ch':
      return (number * fontSize) / 2;
    default:
      return number * LENGTH_UNITS[unit.toLowerCase()];
  }
}

/** Returns all numbers in a text, whatever separates them. */
export function parseNumberList(text: string | null | undefined): number[] {
  return Array.from((text ?? '').matchAll(NUMBERS), ([number]) => Number(number)).filter(Number.isFinite);
}

/** Parses an opacity, written as a number or in percent, and limits it to the range from 0 to 1. */
export function parseOpacity(value: string | null | undefined, missing = 1): number {
  const text = value?.trim();
  if (!text) return missing;
  const number = text.endsWith('%') ? Number.parseFloat(text) / 100 : Number(text);
  return Number.isFinite(number) ? clamp(number, 0, 1) : missing;
}

/** Returns the number at the start of a text. */
export function numberOr(value: string | null | undefined, fallback: number): number {
  const number = Number.parseFloat(value ?? '');
  return Number.isFinite(number) ? number : fallback;
}
