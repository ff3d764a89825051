import { runsFromRight } from '../../../engines/type/layout/bidi-levels';

const FROM_RIGHT = '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc';
const LETTER_FROM_RIGHT = new RegExp(`[${FROM_RIGHT}]`);
const LETTERS = /\p{L}/gu;
/** From the first to the last letter of words that are written from right to left, whatever stands between them. */
const STRETCHES = new RegExp(`[${FROM_RIGHT}](?:[^A-Za-z\\u00c0-\\u058f]*[${FROM_RIGHT}])?`, 'g');
/** Words and numbers that run from left to right wherever they stand. */
const FROM_LEFT = new RegExp(`[^\\P{L}${FROM_RIGHT}]+|\\p{N}(?:[^\\s${FROM_RIGHT}]*\\p{N})?`, 'gu');
const MIRRORED: Readonly<Record<string, string>> = {
  ...{ '(': ')', ')': '(', '[': ']', ']': '[' },
  ...{ '{': '}', '}': '{', '<': '>', '>': '<', '«': '»', '»': '«' },
};

const MARKS = /^\u200f|\u200f$|[\u2067\u2069]/g;

/** Text without the marks around it that only say what its first letter does. */
export function withoutMarks(text: string): string {
  const plain = text.replace(MARKS, '');
  return runsFromRight(plain) ? plain : text;
}

export function hasLettersFromRight(text: string): boolean {
  return LETTER_FROM_RIGHT.test(text);
}

/**
 * The text of a line whose characters are stored as they are seen from left to right, the way in which converters place
 * them one by one. Letters in the shapes that they have within Arabic words become plain ones.
 */
export function asWritten(seen: string): string {
  const last = seen.match(LETTERS)?.at(-1) ?? '';
  const written = hasLettersFromRight(last) ? turned(seen) : seen.replace(STRETCHES, turned);
  return written.normalize('NFKC');
}

function turned(text: string): string {
  const back = (part: string) => [...part].reverse().join('');
  return back(text)
    .replace(/[()[\]{}<>«»]/g, c => MIRRORED[c])
    .replace(FROM_LEFT, back);
}
