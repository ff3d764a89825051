import { runAtOnce } from '../../../base/time-slices';
import type { SpellKey } from '../../../engines/type/spelling/dictionaries';
import type { SpellDictionary } from '../../../engines/type/spelling/spell-dictionary';

/** What is reported and what is passed over. */
export interface SpellingOptions {
  /** Report a word that stands twice in a row. */
  repeated: boolean;
  /** Names must have their capitals. */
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

/** A word that isn't in the dictionary, or the second of two equal ones. Positions are offsets into the text. */
export interface SpellingIssue {
  start: number;
  end: number;
  word: string;
  kind: 'spelling' | 'repeated';
  /** The end of the first of two equal words: from there on the text goes when the second one is deleted. */
  from?: number;
  /** The dictionary of the language in which the word is set. */
  dict?: SpellKey;
}

/** A word of a text as it is looked up: without soft hyphens, its accents joined to their letters. */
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
/** Scripts that set no spaces between words, so that a dictionary has nothing to look up. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u;
const SPACES = /^[ \t\u00a0]+$/;
const WORDS_A_STEP = 50;
/** So far from a word its compound is looked for. */
const LONGEST_PIECE = 40;

export function* wordsOf(text: string): Generator<TextWord> {
  for (const { 0: written, index } of text.matchAll(WORD_PATTERN)) {
    const word = UNJOINED.test(written) ? written.replaceAll('\u00ad', '').normalize('NFC') : written;
    yield { start: index, end: index + written.length, word };
  }
}

/** Finds unknown and repeated words in a text of one language. */
export function checkSpelling(
  text: string,
  dictionary: SpellDictionary,
  options: SpellingOptions = SPELLING_OPTION_DEFAULTS,
  isUserWord?: WordTest,
): SpellingIssue[] {
  return runAtOnce(checkInSteps(text, dictionary, options, isUserWord));
}

/** Does the same in steps of a few words, since a first look at a long text takes longer than a frame. */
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

/** The word with all that hyphens join to it: some pieces, as those of "week-end", are no words by themselves. */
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
