import { parseHyphenatedWord } from '../../../engines/type/hyphenation/liang';

/** The user's own words by language tag, each with a hyphen wherever it may break. */
export type HyphenationExceptions = Readonly<Record<string, readonly string[]>>;

const SEPARATORS = /[\u00ad\u2010~=]/g;
const ENTRY = /^[\p{L}\p{M}'\u2019]+(-[\p{L}\p{M}'\u2019]+)*$/u;

/** The entry as it is stored, or an empty text where it isn't one word. */
export function normalizeExceptionWord(text: string): string {
  const entry = text.trim().replace(SEPARATORS, '-').replace(/-+/g, '-').replace(/^-|-$/g, '');
  return ENTRY.test(entry) ? entry : '';
}

/** The map with the word; it takes the place of the same word with other breaks. */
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

/** The map without an entry, and without the language whose last one it was. */
export function removeException(
  map: HyphenationExceptions,
  language: string,
  entry: string,
): HyphenationExceptions {
  const { [language]: _, ...rest } = map;
  const left = exceptionsOf(map, language).filter(other => other !== entry);
  return left.length ? { ...rest, [language]: left } : rest;
}

/** The entries of a language, also where what is stored is no list of words. */
export function exceptionsOf(map: HyphenationExceptions, language: string): readonly string[] {
  const list: unknown = Object.hasOwn(map, language) ? map[language] : null;
  return Array.isArray(list) ? list.filter(entry => typeof entry === 'string') : [];
}
