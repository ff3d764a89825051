import { declarePreferences, type Preferences } from '../../../core/document/preferences';
import { getSpellDictionary } from '../../../engines/type/spelling/dictionaries';
import { SPELLING_OPTION_DEFAULTS, type SpellingOptions, type WordTest } from './check-text';
import type { SpellingRules } from './text-issues';

declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether unknown words are underlined on the canvas. */
    autoSpellCheck: boolean;
    spellingOptions: Partial<SpellingOptions>;
    /** The user's own words. */
    spellingWords: readonly string[];
  }
}

declarePreferences({ autoSpellCheck: false, spellingOptions: {}, spellingWords: [] });

/** Words that are ignored in all documents until the page is reloaded. */
export const ignoreAllWords = new Set<string>();

export function getSpellingOptions(prefs: Preferences): SpellingOptions {
  return { ...SPELLING_OPTION_DEFAULTS, ...prefs.get('spellingOptions') };
}

/** Stores the user's words, sorted and without duplicates. */
export function setUserWords(prefs: Preferences, words: readonly string[]): void {
  const kept = new Set(words.map(word => word.trim()).filter(Boolean));
  prefs.set(
    'spellingWords',
    [...kept].sort((a, b) => a.localeCompare(b)),
  );
}

/** Returns a test for words that the user has added (in any case) or ignored (as written). */
export function userWordPredicate(prefs: Preferences): WordTest {
  const own = new Set(prefs.get('spellingWords').map(word => word.toLowerCase()));
  return word => {
    if (ignoreAllWords.has(word)) return true;
    const lower = word.toLowerCase();
    return own.has(lower) || own.has(lower.replaceAll('\u2019', "'"));
  };
}

let last: { state: readonly unknown[]; rules: SpellingRules } | null = null;

/** Returns the current spelling rules. The same record until the options or words change. */
export function spellingRules(prefs: Preferences): SpellingRules {
  const state = [prefs, prefs.get('spellingOptions'), prefs.get('spellingWords'), ignoreAllWords.size];
  if (!last || !state.every((part, i) => part === last!.state[i])) {
    const rules = {
      dictionary: getSpellDictionary,
      options: getSpellingOptions(prefs),
      isUserWord: userWordPredicate(prefs),
    };
    last = { state, rules };
  }
  return last.rules;
}
