import { clamp } from '../../base/numbers';

/** User units for each unit of length: an inch has 96 of them. */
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

/** A length in user units; `ref` is what 100% stands for. Anything that is no length gives `fallback`. */
export function svgLength(
  value: string | number | null | undefined,
  { ref = 100, fontSize = 16, fallback = 0 } = {},
): number {
  const [, digits, unit = 'px'] = LENGTH.exec(String(value ?? '')) ?? [];
  const number = Number(digits ?? Number.NaN);
  if (!Number.isFinite(number)) {
    // Signs between the parts of a sum have blanks around them.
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

/** Every number in a text, whatever stands between them. */
export function parseNumberList(text: string | null | undefined): number[] {
  return Array.from((text ?? '').matchAll(NUMBERS), ([number]) => Number(number)).filter(Number.isFinite);
}

/** An opacity from 0 to 1, written as a number or in percent. */
export function parseOpacity(value: string | null | undefined, missing = 1): number {
  const text = value?.trim();
  if (!text) return missing;
  const number = text.endsWith('%') ? Number.parseFloat(text) / 100 : Number(text);
  return Number.isFinite(number) ? clamp(number, 0, 1) : missing;
}

/** The number that a text begins with. */
export function numberOr(value: string | null | undefined, fallback: number): number {
  const number = Number.parseFloat(value ?? '');
  return Number.isFinite(number) ? number : fallback;
}
