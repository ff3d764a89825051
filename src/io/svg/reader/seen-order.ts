import { runsFromRight } from '../../../engines/type/layout/bidi-levels';

const FROM_RIGHT = '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc';
const LETTER_FROM_RIGHT = new RegExp(`[${FROM_RIGHT}]`);
const LETTERS = /\p{L}/gu;
/** Matches right-to-left words from the first to the last letter, with any spaces and signs between them. */
const STRETCHES = new RegExp(`[${FROM_RIGHT}](?:[^A-Za-z\\u00c0-\\u058f]*[${FROM_RIGHT}])?`, 'g');
/** Matches words and numbers that run from left to right in any context. */
const FROM_LEFT = new RegExp(`[^\\P{L}${FROM_RIGHT}]+|\\p{N}(?:[^\\s${FROM_RIGHT}]*\\p{N})?`, 'gu');
const MIRRORED: Readonly<Record<string, string>> = {
  '(': ')',
  ')': '(',
  '[': ']',
  ']': '[',
  '{': '}',
  '}': '{',
  '<': '>',
  '>': '<',
  '«': '»',
  '»': '«',
};

const MARKS = /^\u200f|\u200f$|[\u2067\u2069]/g;

/** Removes direction marks that are redundant because the first letter implies the direction. */
export function withoutMarks(text: string): string {
  const plain = text.replace(MARKS, '');
  return runsFromRight(plain) ? plain : text;
}

export function hasLettersFromRight(text: string): boolean {
  return LETTER_FROM_RIGHT.test(text);
}

/**
 * Returns the text of a line in reading order. Some converters store the characters in visual order from left
 * to right, and in their contextual Arabic forms, which become plain letters.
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
