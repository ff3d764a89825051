import { clusterEndAfter, clusterStartBefore } from './clusters';

/** Changes the case without changing the text's length, so that runs keep their positions. */
export function convertCase(text: string, mode: string): string {
  switch (mode) {
    case 'upper':
      return mapCodePoints(text, amongCapitals);
    case 'lower':
      return mapCodePoints(text, toLower);
    case 'title': {
      let inWord = false;
      return mapCodePoints(text, c => {
        const word = isCased(c) || /^[\p{Nd}'\u2019]$/u.test(c);
        const result = word && !inWord ? toUpper(c) : toLower(c);
        inWord = word;
        return result;
      });
    }
    case 'sentence': {
      let starts = true;
      return mapCodePoints(text, c => {
        if (/^[.!?\n]$/.test(c)) starts = true;
        if (!isCased(c)) return c;
        const result = starts ? toUpper(c) : toLower(c);
        starts = false;
        return result;
      });
    }
    default:
      return text;
  }
}

/** Returns the word at an offset, or the white space or punctuation there. Used for double clicks. */
export function wordRangeAt(text: string, offset: number): { start: number; end: number } {
  if (!text) return { start: 0, end: 0 };
  let at = Math.max(0, Math.min(offset, text.length));
  if (!inWord(text[at]) && at > 0 && inWord(text[at - 1])) at--;
  const belongs = inWord(text[at]) ? inWord : gapTest(text[at]);
  let start = at;
  let end = at;
  while (start > 0 && belongs(text[start - 1])) start--;
  while (end < text.length && belongs(text[end])) end++;
  return { start, end: text[start] === '\n' ? end : Math.min(text.length, Math.max(end, start + 1)) };
}

/** Returns the caret position one word to the left. */
export function wordStartBefore(text: string, offset: number): number {
  let at = Math.max(0, Math.min(offset, text.length));
  while (at > 0 && isSpace(text[at - 1])) at--;
  if (at > 0 && !isWordLetter(text[at - 1])) return clusterStartBefore(text, at);
  while (at > 0 && isWordLetter(text[at - 1])) at--;
  return at;
}

/** Returns the caret position one word to the right. */
export function wordEndAfter(text: string, offset: number): number {
  let at = Math.max(0, Math.min(offset, text.length));
  while (at < text.length && isSpace(text[at])) at++;
  if (at < text.length && !isWordLetter(text[at])) return clusterEndAfter(text, at);
  while (at < text.length && isWordLetter(text[at])) at++;
  return at;
}

const isWordLetter = (c: string | undefined) => c !== undefined && /[\p{L}\p{M}\p{N}_'\u2019]/u.test(c);
const inWord = (c: string | undefined) => c === '-' || isWordLetter(c);
const isSpace = (c: string | undefined) => c !== undefined && /\s/.test(c);
const isPunctuation = (c: string | undefined) => c === undefined || !/[\s\p{L}\p{M}\p{N}_]/u.test(c);

/** Returns a test for characters that continue a gap. A line feed always ends it. */
function gapTest(c: string | undefined): (c: string | undefined) => boolean {
  const sameClass = isSpace(c) ? isSpace : isPunctuation;
  return other => other !== '\n' && sameClass(other);
}

const mapCodePoints = (text: string, change: (c: string) => string) => Array.from(text, change).join('');
const isCased = (c: string) => c.toUpperCase() !== c.toLowerCase();

/** Returns the capital of a letter in all-caps text, where Greek letters have no accents. */
export function amongCapitals(c: string): string {
  const capital = c.toUpperCase();
  const isGreek = /^\p{Script=Greek}/u.test(c);
  return sameLength(c, isGreek ? capital.normalize('NFD').replace(GREEK_ACCENTS, '').normalize() : capital);
}

/** The diaeresis isn't included, since it separates vowels. */
const GREEK_ACCENTS = /[\u0300\u0301\u0313\u0314\u0342]/g;

const toUpper = (c: string) => sameLength(c, c.toUpperCase());
const toLower = (c: string) => sameLength(c, c.toLowerCase());
const sameLength = (from: string, to: string) => (to.length === from.length ? to : from);
