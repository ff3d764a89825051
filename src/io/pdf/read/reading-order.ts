import { runsFromRight } from '../../../engines/type/layout/bidi-levels';
import type { Letter } from './text-nodes';

const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
const [LEFT_TO_RIGHT_MARK, RIGHT_TO_LEFT_MARK] = ['\u200e', '\u200f'];

/** Whether a text has right-to-left letters. */
export const hasLettersFromRight = (text: string) => FROM_RIGHT.test(text);

/**
 * Returns the letters of a line in reading order. Files store them from left to right, even in Arabic and
 * Hebrew. New positions run along the text and keep the widths of all words and gaps.
 */
export function inReadingOrder(letters: readonly Letter[]): readonly Letter[] {
  const isRight = letters.map(({ text }) =>
    FROM_RIGHT.test(text) ? true : /\p{L}/u.test(text) ? false : null,
  );
  if (!isRight.includes(true)) return letters;
  const count = (way: boolean) => isRight.filter(each => each === way).length;
  const likely = count(true) >= count(false);
  // A line with both directions may start at either side. Its first letter decides, or an invisible mark is
  // added.
  for (const startsRight of [likely, !likely]) {
    const read = readFrom(letters, isRight, startsRight);
    if (runsFromRight(read.map(({ text }) => text).join('')) === startsRight) return read;
  }
  const [first, ...others] = readFrom(letters, isRight, likely);
  return [{ ...first, text: (likely ? RIGHT_TO_LEFT_MARK : LEFT_TO_RIGHT_MARK) + first.text }, ...others];
}

/** Reverts the visual order of a line that starts at the given side. */
function readFrom(
  letters: readonly Letter[],
  isRight: readonly (boolean | null)[],
  startsRight: boolean,
): Letter[] {
  const levels = levelsOf(letters, isRight, startsRight);
  const order = letters.map((_, i) => i);
  for (const level of [1, 2]) {
    for (let start = 0, end = 0; start < order.length; start = end + 1) {
      end = start;
      while (end < order.length && levels[order[end]] >= level) end++;
      order.splice(start, end - start, ...order.slice(start, end).reverse());
    }
  }
  let pen = letters[0].from;
  return order.map(i => {
    const { text, from, to } = letters[i];
    const place = { text, from: pen, to: pen + to - from };
    const next =
      levels[i] % 2 ? letters[i - 1] && from - letters[i - 1].to : letters[i + 1] && letters[i + 1].from - to;
    pen = place.to + (next ?? 0);
    return place;
  });
}

/** Returns the nesting level of each letter's direction. Odd levels are read from right to left. */
function levelsOf(
  letters: readonly Letter[],
  isRight: readonly (boolean | null)[],
  startsRight: boolean,
): number[] {
  const isDigit = (i: number) => /\d/.test(letters[i]?.text ?? '');
  return letters.map(({ text }, i) => {
    if (isRight[i] !== null) return isRight[i] ? 1 : startsRight ? 2 : 0;
    const before = isRight.findLast((way, k) => way !== null && k < i) ?? startsRight;
    const after = isRight.find((way, k) => way !== null && k > i) ?? startsRight;
    // Characters between two letters, such as spaces, take their direction.
    const isEnclosed = before === after && before !== startsRight;
    if (isDigit(i) || (/[.,:/]/.test(text) && isDigit(i - 1) && isDigit(i + 1)))
      return startsRight || isEnclosed ? 2 : 0;
    return Number(startsRight) + Number(isEnclosed);
  });
}
