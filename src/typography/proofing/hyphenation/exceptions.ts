import { parseHyphenatedWord } from '../../../engines/type/hyphenation/liang';

/** The user's hyphenation exceptions by language, with a hyphen at each possible break. */
export type HyphenationExceptions = Readonly<Record<string, readonly string[]>>;

const SEPARATORS = /[\u00ad\u2010~=]/g;
const ENTRY = /^[\p{L}\p{M}'\u2019]+(-[\p{L}\p{M}'\u2019]+)*$/u;

/** Normalizes an entry. Returns an empty string if it isn't a single word. */
export function normalizeExceptionWord(text: string): string {
  const entry = text.trim().replace(SEPARATORS, '-').replace(/-+/g, '-').replace(/^-|-$/g, '');
  return ENTRY.test(entry) ? entry : '';
}

/** Adds a word. Replaces the same word with other breaks. */
export function addException(
  map: HyphenationExceptions,
  language: string,
  text: string,
): HyphenationExceptions {
  const entry = normalizeExceptionWord(text);
  if (!entry) return map;
  const { word } = parseHyphenatedWord(entry);
  const others = exceptionsOf(map, language).filter(other => parseHyphenatedWord(other).word !== word);
  return { ...map, [language]: [...others, entry].sort((a, b) => a.localeCompare(b)) };
}

/** Removes an entry, and its language if that has no others. */
export function removeException(
  map: HyphenationExceptions,
  language: string,
  entry: string,
): HyphenationExceptions {
  const { [language]: _, ...rest } = map;
  const left = exceptionsOf(map, language).filter(other => other !== entry);
  return left.length ? { ...rest, [language]: left } : rest;
}

export function exceptionsOf(map: HyphenationExceptions, language: string): readonly string[] {
  return map[language] ?? [];
}
