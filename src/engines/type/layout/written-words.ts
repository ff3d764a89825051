import { unspacedWords } from './words';

/** A word, a number or a sign of a text. */
export interface WrittenWord {
  text: string;
  start: number;
  /** How it is written; of most signs the sign itself. */
  kind: string;
}

/**
 * Capitals at the start of a word are parted from its rest, as allergens are; thousands stay with their number, and so do the sign
 * behind it, as that of a charge, and a minus sign in front of it where something is raised to it.
 */
const PARTS =
  /(?:\p{Lu}\p{M}*){2,}(?=\p{Ll}{2}|\P{L}|$)|[\p{L}\p{M}]+|(?:(?<=[\p{L}\p{M})])−)?\p{N}+(?:[.,'’\u00a0\u202f]\p{N}{3}(?!\p{N}))*(?:−\p{N}+|[-+−–](?![\p{L}\p{N}]))?|\S/gu;

/** The words of a text by lines, and in these by the cells between tabs. What is empty has one without letters, at its end. */
export function writtenWords(text: string): WrittenWord[][][] {
  let start = 0;
  const wordsOf = (cell: string): WrittenWord[] => {
    const words: WrittenWord[] = [];
    for (const { 0: part, index } of cell.matchAll(PARTS))
      for (const { segment, index: at } of unspacedWords(part) ?? [{ segment: part, index: 0 }]) {
        const from = index + at;
        const around = [cell[from - 1] ?? '', cell[from + segment.length] ?? ''] as const;
        words.push({ text: segment, start: start + from, kind: kindOf(segment, around, words.at(-1)) });
      }
    if (!words.length) words.push({ text: '', start: Math.min(start, text.length - 1), kind: '' });
    start += cell.length + 1;
    return words;
  };
  return text.split('\n').map(line => line.split('\t').map(wordsOf));
}

function kindOf(word: string, [before, after]: readonly [string, string], last?: WrittenWord): string {
  const isBehindLetters = /[\p{L}\p{M})\]]/u.test(before);
  if (/\p{N}/u.test(word)) return isBehindLetters ? 'index' : 'number';
  // The charge of an ion.
  if (isBehindLetters && /[-+−–]/.test(word) && !/[\p{L}\p{N}]/u.test(after)) return 'index';
  // Mon–Fri, other than 9–17.
  if (isBehindLetters && /^[-–]/.test(word) && /\p{L}/u.test(after)) return 'hyphen';
  // Room 3B.
  if (last?.kind === 'number' && /\p{N}/u.test(before) && /\p{L}/u.test(word)) return 'suffix';
  // A price without cents.
  if (/[.,]/.test(before) && /[-–—]/.test(word)) return 'number';
  return KINDS.find(([, test]) => test.test(word))?.[0] ?? word;
}

const KINDS: readonly [string, RegExp][] = [
  ['capitals', /^(\p{Lu}\p{M}*){2,}$/u],
  ['letter', /^\p{Lu}\p{M}*$/u],
  ['capital', /^\p{Lu}/u],
  ['small', /^\p{Ll}/u],
  ['letters', /^[\p{L}&]/u],
  ['currency', /^\p{Sc}/u],
  ['comma', /^[,،、，]/u],
  ['stop', /^[.。।]/u],
];
