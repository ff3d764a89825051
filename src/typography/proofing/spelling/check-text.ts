import { runAtOnce } from '../../../base/time-slices';
import type { SpellKey } from '../../../engines/type/spelling/dictionaries';
import type { SpellDictionary } from '../../../engines/type/spelling/spell-dictionary';

/** Options of the spelling check. */
export interface SpellingOptions {
  /** Whether repeated words are reported. */
  repeated: boolean;
  /** Whether names must be capitalized. */
  matchCase: boolean;
  ignoreUpper: boolean;
  ignoreNumbers: boolean;
  ignoreRoman: boolean;
}

export const SPELLING_OPTION_DEFAULTS: Readonly<SpellingOptions> = {
  repeated: true,
  matchCase: true,
  ignoreUpper: false,
  ignoreNumbers: true,
  ignoreRoman: true,
};

/** An unknown word, or the second of two equal ones. Positions are text offsets. */
export interface SpellingIssue {
  start: number;
  end: number;
  word: string;
  kind: 'spelling' | 'repeated';
  /** The end of the first of two equal words. Deleting the second one starts here. */
  from?: number;
  /** The dictionary for the language of the word. */
  dict?: SpellKey;
}

/** A word as it is looked up: without soft hyphens and in Unicode normalization form C. */
export interface TextWord {
  start: number;
  end: number;
  word: string;
}

export type WordTest = (word: string) => boolean;

const WORD_PATTERN = /[\p{L}\p{N}][\p{L}\p{N}\p{M}\u00ad]*(?:['\u2019]\p{L}[\p{L}\p{M}\u00ad]*)*/gu;
const UNJOINED = /[\p{M}\u00ad]/u;
const ROMAN_NUMERAL = /^(?=[MDCLXVI])M{0,4}(?:CM|CD|D?C{0,3})(?:XC|XL|L?X{0,3})(?:IX|IV|V?I{0,3})$/;
const NUMBER = /\p{N}/u;
const ONLY_NUMBERS = /^\p{N}+$/u;
/** Scripts without spaces between words, which dictionaries can't check. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;
const SPACES = /^[ \t\u00a0]+$/;
const WORDS_A_STEP = 50;
/** The maximum distance from a word at which the other parts of its compound are searched. */
const LONGEST_PIECE = 40;

export function* wordsOf(text: string): Generator<TextWord> {
  for (const { 0: written, index } of text.matchAll(WORD_PATTERN)) {
    const word = UNJOINED.test(written) ? written.replaceAll('\u00ad', '').normalize('NFC') : written;
    yield { start: index, end: index + written.length, word };
  }
}

/** Returns the unknown and repeated words of a text in a single language. */
export function checkSpelling(
  text: string,
  dictionary: SpellDictionary,
  options: SpellingOptions = SPELLING_OPTION_DEFAULTS,
  isUserWord?: WordTest,
): SpellingIssue[] {
  return runAtOnce(checkInSteps(text, dictionary, options, isUserWord));
}

/** Like `checkSpelling`, in steps of a few words, since checking a long text takes longer than a frame. */
export function* checkInSteps(
  text: string,
  dictionary: SpellDictionary,
  options: SpellingOptions,
  isUserWord: WordTest = () => false,
): Generator<void, SpellingIssue[]> {
  const issues: SpellingIssue[] = [];
  let before: TextWord | null = null;
  let count = 0;
  for (const found of wordsOf(text)) {
    if (++count % WORDS_A_STEP === 0) yield;
    const { word } = found;
    if (options.repeated && before && repeats(text, before, found))
      issues.push({ ...found, kind: 'repeated', from: before.end });
    else if (
      !isSkipped(word, options) &&
      !isUserWord(word) &&
      !dictionary.correct(word, options) &&
      !dictionary.correct(compoundAround(text, found), options)
    )
      issues.push({ ...found, kind: 'spelling' });
    before = found;
  }
  return issues;
}

/**
 * Returns the whole hyphenated compound around a word. Parts such as those of "week-end" can be unknown on
 * their own.
 */
function compoundAround(text: string, { start, end }: TextWord): string {
  const [before] = /(?:[\p{L}\p{M}'\u2019]+-)*$/u.exec(
    text.slice(Math.max(0, start - LONGEST_PIECE), start),
  )!;
  const [after] = /^(?:-[\p{L}\p{M}'\u2019]+)*/u.exec(text.slice(end, end + LONGEST_PIECE))!;
  return before + text.slice(start, end) + after;
}

function repeats(text: string, before: TextWord, { word, start }: TextWord): boolean {
  return (
    before.word.length === word.length &&
    before.word.toLowerCase() === word.toLowerCase() &&
    SPACES.test(text.slice(before.end, start)) &&
    !NUMBER.test(word)
  );
}

function isSkipped(word: string, { ignoreNumbers, ignoreUpper, ignoreRoman }: SpellingOptions): boolean {
  if (UNSPACED.test(word)) return true;
  if (NUMBER.test(word) && (ignoreNumbers || ONLY_NUMBERS.test(word))) return true;
  if (ignoreRoman && ROMAN_NUMERAL.test(word)) return true;
  return ignoreUpper && word.length > 1 && word === word.toUpperCase() && word !== word.toLowerCase();
}
