import { getOrMake } from '../../../base/get-or-make';
import type { AffixRules, Flags } from './affix-file';
import { capitalized, caseKind, type LetterCase } from './letter-case';

/** The parts of a dictionary that the search uses. */
interface Vocabulary {
  readonly rules: AffixRules;
  isSuggestible(word: string): boolean;
}

const KEYBOARD_ROWS = ['qwertyuiop', 'asdfghjkl', 'zxcvbnm'];
const DEFAULT_TRY_CHARS = "abcdefghijklmnopqrstuvwxyz'";
/**
 * Words with two mistakes are only searched if there are fewer suggestions than this, and if the word is
 * short enough.
 */
const ENOUGH = 3;
const LONGEST_FOR_TWO = 12;
const SECOND_MISTAKE = 1.2;

type Offer = (candidate: string, cost: number) => void;

/** Finds likely corrections of a word. Replacements of the dictionary are already applied to `word`. */
export function suggestWords(dictionary: Vocabulary, word: string, limit: number): string[] {
  const kind = caseKind(word);
  const base = kind === 'mixed' ? word : word.toLowerCase();
  const costs = new Map<string, number>();
  const meant = meaningOf(dictionary);
  const offer: Offer = (candidate, cost) => {
    if (!candidate || candidate === base) return;
    const found = meant(candidate);
    if (!found) return;
    const total = cost + found.extra;
    if (total < (costs.get(found.word) ?? Infinity)) costs.set(found.word, total);
  };
  const edit = editor(dictionary.rules, offer);

  if (kind === 'lower') offer(capitalized(base), 0);
  for (const [from, to] of dictionary.rules.rep)
    for (let at = base.indexOf(from); at >= 0; at = base.indexOf(from, at + 1))
      offer(base.slice(0, at) + to + base.slice(at + from.length), 1);
  edit(base, 0);
  for (let at = 1; at < base.length; at++)
    offer(`${base.slice(0, at)} ${base.slice(at)}`, 2 + 0.01 * Math.abs(base.length / 2 - at));
  if (costs.size < ENOUGH && base.length <= LONGEST_FOR_TWO)
    for (const once of slips(base)) edit(once, SECOND_MISTAKE);

  return [...costs]
    .sort(([a, costA], [b, costB]) => costA - costB || a.localeCompare(b))
    .slice(0, limit)
    .map(([found]) => inCase(found, kind));
}

/**
 * Returns a function that finds the correct spelling of a candidate. Cached, since many edits lead to the
 * same one.
 */
function meaningOf(dictionary: Vocabulary) {
  const known = new Map<string, { word: string; extra: number } | null>();
  const find = (candidate: string) => {
    if (candidate.includes(' '))
      return candidate.split(' ').every(isPart) ? { word: candidate, extra: 0 } : null;
    if (dictionary.isSuggestible(candidate)) return { word: candidate, extra: 0 };
    const name = capitalized(candidate);
    return name !== candidate && dictionary.isSuggestible(name) ? { word: name, extra: 0.3 } : null;
  };
  const isPart = (part: string) =>
    (part.length > 1 || part === 'a' || part === 'i') &&
    (dictionary.isSuggestible(part) || dictionary.isSuggestible(capitalized(part)));
  return (candidate: string) => {
    return getOrMake(known, candidate, () => find(candidate));
  };
}

/** Returns a function that tries all words with a single typing mistake. Likelier mistakes cost less. */
function editor({ tryChars, map }: AffixRules, offer: Offer): (word: string, offset: number) => void {
  const alphabet = [...alphabetOf(tryChars)];
  const costOfSwap = (from: string, to: string): number => {
    if (map.some(set => set.has(from) && set.has(to))) return 0.5;
    return isKeyboardNeighbour(from, to) ? 0.9 : 1.3;
  };
  return (word, offset) => {
    const { length } = word;
    for (let i = 0; i <= length; i++) {
      const [before, character, after] = [word[i - 1], word[i], word[i + 1]];
      const head = word.slice(0, i);
      const tail = word.slice(i + 1);
      for (const letter of alphabet) {
        const doubles = letter === before || letter === character;
        offer(head + letter + word.slice(i), offset + (doubles ? 0.8 : 1.2));
        if (i < length && letter !== character)
          offer(head + letter + tail, offset + costOfSwap(character, letter));
      }
      if (i === length) break;
      offer(head + tail, offset + (character === before || character === after ? 0.7 : 1.1));
      if (after && after !== character) offer(head + after + character + word.slice(i + 2), offset + 0.6);
    }
  };
}

function alphabetOf(tryChars: string): Flags {
  if (!tryChars) return new Set(DEFAULT_TRY_CHARS);
  return new Set(tryChars.toLowerCase().match(/[\p{L}'\u2019-]/gu));
}

/** Whether two letters are adjacent on the keyboard. */
function isKeyboardNeighbour(a: string, b: string): boolean {
  return KEYBOARD_ROWS.some((row, r) => {
    const at = row.indexOf(a);
    if (at < 0) return false;
    return KEYBOARD_ROWS.slice(Math.max(0, r - 1), r + 2).some(near => {
      const other = near.indexOf(b);
      return other >= 0 && Math.abs(at - other) <= 1;
    });
  });
}

/** Returns the word without one of its letters, or with two adjacent ones swapped. */
function slips(word: string): Set<string> {
  const found = new Set<string>();
  for (let i = 0; i < word.length; i++) {
    found.add(word.slice(0, i) + word.slice(i + 1));
    if (i + 1 < word.length) found.add(word.slice(0, i) + word[i + 1] + word[i] + word.slice(i + 2));
  }
  return found;
}

function inCase(word: string, kind: LetterCase): string {
  if (kind === 'upper') return word.toUpperCase();
  return kind === 'title' && word === word.toLowerCase() ? capitalized(word) : word;
}
