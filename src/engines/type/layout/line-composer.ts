import type { HyphenationSettings, ParaAttrs } from '../../../core/document/text-types';
import { breakAllowed, breaksAfter, FIT_TOLERANCE, hyphenatableWord, type LineBreak } from './break-rules';
import { isLetter, isSpaceChar, isWordSpace, LINE_BREAK, SOFT_HYPHEN } from './characters';
import { isBurasagariChar } from './east-asian';
import { hyphenationPoints } from './hyphenate';
import { type CharMetrics, COVERED } from './layout-types';
import { hyphenWidth } from './measure-text';
import { type TabContext, tabAdvance } from './tabs';

/** The hyphenation settings of a paragraph, and the number of hyphenated lines directly above. */
export interface HyphenationContext {
  settings: HyphenationSettings;
  count: number;
}

export interface LineOptions {
  /** The fraction of its width by which a word space may shrink. 0 in text that isn't justified. */
  shrink: number;
  hyphenation: HyphenationContext | null;
  burasagari: ParaAttrs['burasagari'];
}

/** The single-line composer. Fits as much text as possible on the line that starts at `start`. */
export function nextLineBreak(
  chars: CharMetrics,
  start: number,
  end: number,
  width: number,
  tabs: TabContext,
  options: LineOptions,
): LineBreak {
  const { text, adv, kern, manual, joined } = chars;
  const limit = width + FIT_TOLERANCE;
  if (positions.length < end - start) positions = new Float64Array(2 * (end - start));
  let x = 0;
  let shrinkable = 0;
  let lastBreak = start;
  let widthAtBreak = 0;
  let wordStart = start;
  const mark = (at: number, w: number) => {
    if (!breakAllowed(chars, at, end)) return;
    lastBreak = at;
    widthAtBreak = w;
  };
  for (let i = start; i < end; i++) {
    const c = text[i];
    if (c === LINE_BREAK) return { end: i + 1, hyph: false };
    const before = x;
    if (i > start) x += kern[i] + manual[i];
    const advance = c === '\t' ? tabAdvance(chars, i, x, tabs, end).adv : adv[i];
    if (isSpaceChar(c)) {
      const upTo = i === start || !isSpaceChar(text[i - 1]) ? before : widthAtBreak;
      x += advance;
      if (isWordSpace(c)) shrinkable += advance * options.shrink;
      mark(i + 1, upTo);
      wordStart = i + 1;
      continue;
    }
    positions[i - start] = before;
    if (i > start && !joined?.[i] && x + advance - shrinkable > limit) {
      if (options.burasagari !== 'none' && isBurasagariChar(c) && x - shrinkable <= limit) {
        mark(i + 1, x);
        continue;
      }
      const slack = lastBreak > start ? width - widthAtBreak : Number.POSITIVE_INFINITY;
      const inWord = hyphenateAtLineEnd(chars, start, end, i, wordStart, limit + shrinkable, slack, options);
      if (inWord) return { end: inWord, hyph: true };
      if (lastBreak > start) return { end: lastBreak, hyph: false };
      return { end: i, hyph: false, cut: true };
    }
    x += advance;
    if (!breaksAfter(text, i, end)) continue;
    // A soft hyphen becomes visible at the end of a line, so it has to fit.
    if (c !== SOFT_HYPHEN || x + hyphenWidth(chars, i) - shrinkable <= limit) mark(i + 1, x);
    if (!isLetter(c)) wordStart = i + 1;
  }
  return { end, hyph: false };
}

/** Start of each unit in the current line. Reused between calls. */
let positions = new Float64Array(1024);

/** Returns the last hyphenation point that fits in the word at the end of the line, or 0. */
function hyphenateAtLineEnd(
  chars: CharMetrics,
  start: number,
  end: number,
  overflowing: number,
  wordStart: number,
  available: number,
  slack: number,
  { hyphenation, shrink }: LineOptions,
): number {
  if (!hyphenation) return 0;
  const { settings, count } = hyphenation;
  if (settings.limit > 0 && count >= settings.limit) return 0;
  if (!shrink && slack < settings.zone) return 0;
  let first = wordStart;
  while (first <= overflowing && !isLetter(chars.text[first])) first++;
  if (first > overflowing) return 0;
  const word = hyphenatableWord(chars, first, end);
  if (!word) return 0;
  const points = hyphenationPoints(word, settings, chars.sty[first].language);
  for (let k = points.length - 1; k >= 0; k--) {
    const b = first + points[k];
    if (b <= start || b > overflowing || chars.glyph?.[b] === COVERED) continue;
    if (positions[b - start] + hyphenWidth(chars, b - 1) <= available) return b;
  }
  return 0;
}
