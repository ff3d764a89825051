import type { JustificationSettings } from '../../../core/document/text-types';
import { isGlueSpace, isSpaceChar, isWordSpace } from './characters';
import { isEastAsian } from './east-asian';
import type { CharMetrics } from './layout-types';
import { joinsAt } from './letter-joining';
import { spaceWidth } from './measure-text';

/** How justification distributes the extra width of a line. */
export interface JustificationShares {
  /** Added to every word space. */
  space: number;
  /** Added between letters. */
  letter: number;
  /** Added on both sides of ideographs. */
  ideograph: number;
  /** Scale factor of glyph widths. */
  glyph: number;
}

/**
 * Whether justification may add space after a unit: it is visible, isn't a word space, and doesn't join the
 * next one.
 */
export function endsLetterGap({ adv, text }: CharMetrics, i: number): boolean {
  return adv[i] !== 0 && !isWordSpace(text[i]) && !joinsAt(text, i + 1);
}

/** Whether justification may add space between this unit and the next because one of them is East Asian. */
export function endsIdeographGap(chars: CharMetrics, i: number): boolean {
  const { text } = chars;
  const next = text[i + 1] ?? ' ';
  const isSpace = (c: string) => isSpaceChar(c) || isGlueSpace(c);
  if (!endsLetterGap(chars, i) || isSpace(text[i]) || isSpace(next) || chars.joined?.[i + 1]) return false;
  return isEastAsian(text[i]) || isEastAsian(next);
}

/** Maximum width of a word space between ideographs, in em. */
const WIDEST_SPACE = 0.5;

/**
 * Distributes `extra` points over the content [start, end); negative values shrink it. Changes word spaces
 * first, then letter gaps, then glyph widths, each within its limits. The rest goes to the word spaces, or to
 * the letter gaps if there are none. In text with ideographs, it goes between these, so that words of other
 * scripts stay together.
 */
export function distributeJustification(
  chars: CharMetrics,
  start: number,
  end: number,
  extra: number,
  settings: JustificationSettings,
): JustificationShares {
  let spaces = 0;
  let spaceTotal = 0;
  let glyphTotal = 0;
  let gaps = 0;
  let ideographs = 0;
  let widestSpaces = 0;
  let letterUnit = 0;
  for (let i = start; i < end; i++) {
    if (isWordSpace(chars.text[i])) {
      spaces++;
      spaceTotal += chars.adv[i];
      widestSpaces += WIDEST_SPACE * chars.size[i];
    } else if (endsLetterGap(chars, i)) {
      letterUnit ||= spaceWidth(chars.sty[i], chars.size[i]);
      glyphTotal += chars.gw[i];
      if (i < end - 1) gaps++;
      if (i < end - 1 && endsIdeographGap(chars, i)) ideographs++;
    }
  }
  const stretch = extra > 0;
  const word = settings.wordDesired || 100;
  const glyph = settings.glyphDesired || 100;
  const { letterDesired } = settings;
  const capacity = {
    word: (spaceTotal * (stretch ? settings.wordMax - word : word - settings.wordMin)) / word,
    letter:
      (gaps *
        letterUnit *
        (stretch ? settings.letterMax - letterDesired : letterDesired - settings.letterMin)) /
      100,
    glyph: (glyphTotal * (stretch ? settings.glyphMax - glyph : glyph - settings.glyphMin)) / glyph,
  };
  let need = Math.abs(extra);
  const take = (most: number) => {
    const amount = Math.min(need, Math.max(0, most));
    need -= amount;
    return amount;
  };
  let wordAmount = take(capacity.word);
  let letterAmount = take(capacity.letter);
  const glyphAmount = take(capacity.glyph);
  let ideographAmount = 0;
  if (stretch && ideographs) {
    wordAmount += take(widestSpaces - spaceTotal - wordAmount);
    ideographAmount = need;
  } else if (stretch && spaces) wordAmount += need;
  else if (stretch) letterAmount += need;
  const sign = stretch ? 1 : -1;
  return {
    space: spaces ? (sign * wordAmount) / spaces : 0,
    letter: gaps ? (sign * letterAmount) / gaps : 0,
    ideograph: ideographs ? ideographAmount / ideographs : 0,
    glyph: glyphTotal ? 1 + (sign * glyphAmount) / glyphTotal : 1,
  };
}
