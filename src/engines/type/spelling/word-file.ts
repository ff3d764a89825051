import { getOrMake } from '../../../base/get-or-make';
import { runAtOnce } from '../../../base/time-slices';
import { type FlagMode, type Flags, parseFlags, splitFlags } from './affix-file';

/** The listed words with their flags. */
export type WordTable = ReadonlyMap<string, Flags>;

const LINES_A_STEP = 500;

export function parseDic(text: string, mode: FlagMode): WordTable {
  return runAtOnce(readWordList(text, mode));
}

/** Parses a word list in the Hunspell format. Works in steps, since there may be a hundred thousand words. */
export function* readWordList(text: string, mode: FlagMode): Generator<void, WordTable> {
  const words = new Map<string, Flags>();
  // Reuses sets of flags, since thousands of words have the same ones.
  const known = new Map<string, Flags>([['', new Set()]]);
  let start = 0;
  for (let line = 0; start < text.length; line++) {
    if (line % LINES_A_STEP === LINES_A_STEP - 1) yield;
    const feed = text.indexOf('\n', start);
    const end = feed < 0 ? text.length : feed;
    const field = /\S+/.exec(text.slice(start, end))?.[0];
    start = end + 1;
    if (!field || (line === 0 && /^\d+$/.test(field))) continue;
    const [word, list] = splitFlags(field);
    const flags = getOrMake(known, list, () => parseFlags(list, mode));
    const earlier = words.get(word);
    words.set(word, earlier ? new Set([...earlier, ...flags]) : flags);
  }
  return words;
}
