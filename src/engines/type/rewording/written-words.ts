import { LINE_BREAK } from '../layout/characters';
import { unspacedWords } from '../layout/words';
import { allergenIn } from './allergens';

/** A word, a number or a sign of a text. */
export interface WrittenWord {
  text: string;
  start: number;
  type: 'word' | 'number' | 'sign';
  /** How it is written; of most signs the sign itself. */
  kind: string;
  /** Whether no space parts it from what stands in front of it. */
  isJoined: boolean;
  isAllergen: boolean;
}

/**
 * Capitals at the start of a word are parted from its rest, as allergens are; thousands stay with their number, and so do the sign
 * behind it, as that of a charge, and a minus sign in front of it where something is raised to it. Atoms are parted from the charge
 * of what has several.
 */
const PARTS =
  /(?:\p{Lu}\p{M}*){2,}(?=\p{Ll}{2}|\P{L}|$)|[\p{L}\p{M}]+|(?<=\p{Lu}[\p{L}\p{N}]{0,20}\p{Lu}\p{Ll}?)\p{N}+?(?=\p{N}?[-+−–](?![\p{L}\p{N}]))|(?:(?<=[\p{L}\p{M})])−)?\p{N}+(?:[\u00a0\u202f]\p{N}{3}(?!\p{N}))*(?:−\p{N}+|[-+−–](?![\p{L}\p{N}]))?|\S/gu;

/** The words of a text by lines, and in these by the cells between tabs. What is empty has one without letters, at its end. */
export function writtenWords(text: string): WrittenWord[][][] {
  let start = 0;
  const wordsOf = (cell: string): WrittenWord[] => {
    const words: WrittenWord[] = [];
    for (const { 0: part, index } of cell.matchAll(PARTS))
      for (const { segment, index: at } of unspacedWords(part) ?? [{ segment: part, index: 0 }]) {
        const from = index + at;
        const around = [cell[from - 1] ?? '', cell[from + segment.length] ?? ''] as const;
        const kind = kindOf(segment, around);
        const type = WORDS.has(kind) ? 'word' : NUMBERS.has(kind) ? 'number' : 'sign';
        const isJoined = from > 0 && !/\s/.test(around[0]);
        const isAllergen = type === 'word' && allergenIn(segment) > 0;
        words.push({ text: segment, start: start + from, type, kind, isJoined, isAllergen });
      }
    leaveToBrackets(words);
    if (!words.length) {
      const at = Math.min(start, text.length - 1);
      words.push({ text: '', start: at, type: 'sign', kind: '', isJoined: false, isAllergen: false });
    }
    start += cell.length + 1;
    return words;
  };
  return text.split(BREAK).map(line => line.split('\t').map(wordsOf));
}

/** What ends a line, be it a paragraph or not. */
export const BREAK = new RegExp(`[\n${LINE_BREAK}]`);

/** The paragraph that each line of a text belongs to. */
export function paragraphsOfLines(text: string): number[] {
  return text.split('\n').flatMap((paragraph, i) => paragraph.split(LINE_BREAK).map(() => i));
}

/** Where brackets say which allergens a word stands for, as in cheese powder (milk), these take its place. */
function leaveToBrackets(words: readonly WrittenWord[]): void {
  // What the brackets ahead hold up to where they close, and whether a word would be in front of such ones.
  let [holdAllergens, isNamed] = [false, false];
  for (const word of words.toReversed())
    if (/^[)）]$/.test(word.text)) holdAllergens = isNamed = false;
    else if (/^[(（]$/.test(word.text)) isNamed = holdAllergens;
    else if (word.kind === 'comma') isNamed = false;
    else if (word.isAllergen) [holdAllergens, word.isAllergen] = [true, !isNamed];
}

function kindOf(word: string, [before, after]: readonly [string, string]): string {
  const isBehindLetters = /[\p{L}\p{M})\]]/u.test(before);
  const isCharge = /[-+−–]$/.test(word) && !/[\p{L}\p{N}]/u.test(after);
  if (isCharge && (isBehindLetters || /\p{N}/u.test(before))) return 'charge';
  if (/\p{N}/u.test(word)) return isBehindLetters ? 'index' : 'number';
  // A price without cents.
  if (/[.,]/.test(before) && /[-–—]/.test(word)) return 'number';
  return KINDS.find(([, test]) => test.test(word))?.[0] ?? word;
}

const WORDS = new Set(['capitals', 'letter', 'capital', 'small', 'letters', 'currency']);
const NUMBERS = new Set(['number', 'index', 'charge']);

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
