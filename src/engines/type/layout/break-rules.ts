import { breaksAfterHyphen, isGlueSpace, isLetter, isSpaceChar, trimEnd } from './characters';
import { breaksAnywhere, kinsokuAllows } from './east-asian';
import { type CharMetrics, COVERED } from './layout-types';

/** The end of a line. `hyph` means that it is inside a word, so that a hyphen is added. */
export interface LineBreak {
  end: number;
  hyph: boolean;
  /** Whether the line contains only a part of a word that is too long for it. */
  cut?: boolean;
}

/** Widths that differ by less than this count as equal. */
export const FIT_TOLERANCE = 1e-6;

/** Whether a line may end before unit `b` of a paragraph that ends at `end`. */
export function breakAllowed(chars: CharMetrics, b: number, end: number): boolean {
  if (b <= 0 || b >= end) return true;
  if (chars.joined?.[b]) return false;
  if (chars.sty[b - 1].noBreak && chars.sty[b].noBreak) return false;
  const set = chars.kin?.[b];
  if (set && !kinsokuAllows(set === 1 ? 'soft' : 'hard', chars.text[b - 1], chars.text[b])) return false;
  const group = chars.tcy?.[b];
  return !group || group.s >= b;
}

/** Whether a line may end after unit `i`, which isn't a space. Spaces that follow stay on the line. */
export function breaksAfter(text: string, i: number, end: number): boolean {
  if (i + 1 < end && (isSpaceChar(text[i + 1]) || isGlueSpace(text[i + 1]))) return false;
  if (isGlueSpace(text[i])) return false;
  return (
    breaksAfterHyphen(text, i) || breaksAnywhere(text[i]) || (i + 1 < end && breaksAnywhere(text[i + 1]))
  );
}

/** Returns the word that starts at `start`, or null if it must not be hyphenated. */
export function hyphenatableWord(chars: CharMetrics, start: number, end: number): string | null {
  let stop = start;
  while (stop < end && isLetter(chars.text[stop])) {
    if (chars.sty[stop].noBreak || chars.glyph?.[stop] === COVERED) return null;
    stop++;
  }
  return stop - start < 2 ? null : chars.text.slice(start, stop);
}

/** Returns the width of [start, end) without white space at its end. */
export function naturalWidth(chars: CharMetrics, start: number, end: number): number {
  const stop = trimEnd(chars.text, start, end);
  let width = 0;
  for (let i = start; i < stop; i++) {
    width += chars.adv[i] + (i > start ? chars.kern[i] + chars.manual[i] : 0);
  }
  return width;
}
