import type { HyphenationSettings } from '../../../core/document/text-types';
import { englishHeuristicBreaks } from '../hyphenation/english';
import { baseLanguage, DEFAULT_LANGUAGE, patternKey } from '../hyphenation/languages';
import { type Hyphenator, parseHyphenatedWord, parseHyphenationPatterns } from '../hyphenation/liang';
import { PATTERN_FILES, type PatternKey } from '../hyphenation/pattern-files';
import { HYPHENATION_DEFAULTS } from './settings';

const hyphenators = new Map<PatternKey, Hyphenator>();
const loading = new Map<PatternKey, Promise<boolean>>();
const requested = new Set<PatternKey>();
let requestPatterns: ((tag: string) => unknown) | null = null;
let exceptions = new Map<string, Map<string, readonly number[]>>();

/**
 * Loads the hyphenation patterns of a language once. Returns false if there are none. After an error, the
 * next call tries again.
 */
export async function loadHyphenationPatterns(tag: string): Promise<boolean> {
  const key = patternKey(tag);
  if (!key) return false;
  if (hyphenators.has(key)) return true;
  let load = loading.get(key);
  if (!load) {
    load = PATTERN_FILES[key]
      .load()
      .then(text => {
        hyphenators.set(key, parseHyphenationPatterns(text));
        return true;
      })
      .finally(() => loading.delete(key));
    loading.set(key, load);
  }
  return load;
}

export function patternsLoaded(tag: string): boolean {
  const key = patternKey(tag);
  return key !== null && hyphenators.has(key);
}

/** Whether a language can be hyphenated without the user's exceptions. */
export function hyphenationAvailable(tag: string): boolean {
  return tag !== 'none' && (patternKey(tag) !== null || baseLanguage(tag) === 'en');
}

/** Sets the function that is called when patterns for a new language are needed. */
export function setPatternLoader(loader: ((tag: string) => unknown) | null): void {
  requestPatterns = loader;
}

/** Replaces the user's exceptions: hyphenated words by language tag. */
export function setHyphenationExceptions(spellings: Record<string, readonly string[]>): void {
  exceptions = new Map();
  for (const [tag, list] of Object.entries(spellings)) {
    if (!Array.isArray(list) || !list.length) continue;
    const words = new Map<string, readonly number[]>();
    for (const spelling of list) {
      const { word, points } = parseHyphenatedWord(String(spelling));
      if (word) words.set(word, points);
    }
    exceptions.set(tag.toLowerCase(), words);
  }
}

/** Returns the hyphenator that is available now. Requests the patterns if they are missing. */
function hyphenatorFor(tag: string): Hyphenator | null {
  const language = tag || DEFAULT_LANGUAGE;
  const key = patternKey(language);
  const loaded = key && hyphenators.get(key);
  if (loaded) return loaded;
  if (key && requestPatterns && !requested.has(key)) {
    requested.add(key);
    const request = requestPatterns;
    queueMicrotask(() => request(language));
  }
  return baseLanguage(language) === 'en' ? englishHeuristicBreaks : null;
}

/** The settings that decide where a single word may break. */
type WordSettings = Pick<HyphenationSettings, 'minWord' | 'minBefore' | 'minAfter' | 'capitalized'>;

/** Returns the positions where a word may break with the paragraph's settings, in ascending order. */
export function hyphenationPoints(
  word: string,
  settings: WordSettings = HYPHENATION_DEFAULTS,
  tag: string = DEFAULT_LANGUAGE,
): number[] {
  const { minWord, minBefore, minAfter, capitalized } = settings;
  // Skips short words early, since this is called for every word.
  if (word.length < Math.max(2, minWord)) return [];
  const hyphenator = hyphenatorFor(tag);
  const own = exceptions.size ? userExceptionPoints(word.toLowerCase(), tag) : undefined;
  if (!hyphenator && !own) return [];
  if (!/^\p{L}+$/u.test(word)) return [];
  if (!capitalized && !/^\p{Ll}/u.test(word)) return [];
  if (word === word.toUpperCase() && word !== word.toLowerCase()) return [];
  const points = own ?? hyphenator?.(word) ?? [];
  return points.filter(k => k >= Math.max(1, minBefore) && word.length - k >= Math.max(1, minAfter));
}

/** Returns the word with all of its hyphens. */
export function hyphenateWord(word: string, settings: WordSettings, tag: string): string {
  let start = 0;
  const pieces = hyphenationPoints(word, settings, tag).map(point => {
    const piece = word.slice(start, point);
    start = point;
    return piece;
  });
  return [...pieces, word.slice(start)].join('-');
}

function userExceptionPoints(word: string, tag: string): readonly number[] | undefined {
  const full = (tag || DEFAULT_LANGUAGE).toLowerCase();
  return exceptions.get(full)?.get(word) ?? exceptions.get(baseLanguage(full))?.get(word);
}
