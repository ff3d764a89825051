/*
 * Maps language tags to menu labels, to British or American spelling, and to the pattern file that
 * hyphenates them. For spelling and patterns a tag is split into lower-case parts, so `de-CH` and
 * `de_ch` give the same result. The choice of a pattern key is cached by tag, with null for a
 * language without patterns, such as `fi-FI`. An empty tag counts as `DEFAULT_LANGUAGE`.
 */
import { PATTERN_FILES, type PatternKey } from './pattern-files';

/** Used for an empty or missing language tag. */
export const DEFAULT_LANGUAGE = 'en-US';

/** The languages for text, in menu order. */
export const DOCUMENT_LANGUAGES: readonly { code: string; label: string }[] = [
  { code: 'none', label: 'None' },
  { code: 'en-US', label: 'English: USA' },
  { code: 'en-GB', label: 'English: UK' },
  { code: 'en-CA', label: 'English: Canada' },
  { code: 'en-AU', label: 'English: Australia' },
  { code: 'da-DK', label: 'Danish' },
  { code: 'nl-NL', label: 'Dutch' },
  { code: 'fi-FI', label: 'Finnish' },
  { code: 'fr-FR', label: 'French' },
  { code: 'fr-CA', label: 'French: Canada' },
  { code: 'de-DE', label: 'German' },
  { code: 'de-CH', label: 'German: Switzerland' },
  { code: 'it-IT', label: 'Italian' },
  { code: 'nb-NO', label: 'Norwegian' },
  { code: 'pl-PL', label: 'Polish' },
  { code: 'pt-BR', label: 'Portuguese: Brazil' },
  { code: 'pt-PT', label: 'Portuguese' },
  { code: 'es-ES', label: 'Spanish' },
  { code: 'sv-SE', label: 'Swedish' },
  { code: 'cs-CZ', label: 'Czech' },
  { code: 'ru-RU', label: 'Russian' },
  { code: 'ja-JP', label: 'Japanese' },
  { code: 'zh-CN', label: 'Chinese' },
];

/** Returns the supported language that matches the browser's, or else `DEFAULT_LANGUAGE`. */
export function browserLanguage(): string {
  const tag = globalThis.navigator?.language ?? '';
  const exact = DOCUMENT_LANGUAGES.find(({ code }) => code.toLowerCase() === tag.toLowerCase());
  // The first entry in menu order with the same base wins, so `de-AT` gives `de-DE` and `pt` gives
  // `pt-BR`.
  const akin = DOCUMENT_LANGUAGES.find(({ code }) => tag && baseLanguage(code) === baseLanguage(tag));
  return (exact ?? akin)?.code ?? DEFAULT_LANGUAGE;
}

/**
 * Matches the code exactly, and a tag that isn't in the menu serves as its own label.
 */
export function languageLabel(code: string): string {
  const tag = code || DEFAULT_LANGUAGE;
  return DOCUMENT_LANGUAGES.find(language => language.code === tag)?.label ?? tag;
}

export function baseLanguage(tag: string): string {
  return partsOf(tag)[0];
}

/** Whether a language is English with British spelling. */
export function isBritish(tag: string): boolean {
  const [base, region] = partsOf(tag);
  return base === 'en' && ['gb', 'au', 'nz', 'ie', 'za', 'in'].includes(region);
}

const partsOf = (tag: string) => (tag || DEFAULT_LANGUAGE).toLowerCase().split(/[-_]/);

/** Returns the hyphenation patterns for a language, or null. Cached, since it is called for every word. */
export function patternKey(tag: string): PatternKey | null {
  let key = keys.get(tag);
  // Null is a cached answer too, so only undefined means that the tag is new.
  if (key === undefined) {
    if (keys.size > 1000) keys.clear();
    keys.set(tag, (key = findPatternKey(tag)));
  }
  return key;
}

const keys = new Map<string, PatternKey | null>();

function findPatternKey(tag: string): PatternKey | null {
  const base = baseLanguage(tag);
  // English has no key of its own base, so the region decides; plain `en` gets the American
  // patterns.
  if (base === 'en') return isBritish(tag) ? 'en-gb' : 'en-us';
  if (base === 'nb' || base === 'nn') return 'no';
  // An own-property check keeps a tag such as `constructor` from matching what objects inherit.
  return Object.hasOwn(PATTERN_FILES, base) ? (base as PatternKey) : null;
}
