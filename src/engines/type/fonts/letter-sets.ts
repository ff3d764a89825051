/**
 * Character sets in separate files. The main file of a face covers Western European languages; other files
 * are loaded when a text needs them.
 */
export type LetterSet = keyof typeof LETTER_SETS | 'symbols';

/** The characters of each set in CSS syntax. */
export const LETTER_SETS = {
  'latin-ext':
    'U+0100-02BA, U+02BD-02C5, U+02C7-02CC, U+02CE-02D7, U+02DD-02FF, U+1D00-1DBF, U+1E00-1E9F, U+1EF2-1EFF, ' +
    'U+2020, U+20A0-20AB, U+20AD-20C0, U+2113, U+2C60-2C7F, U+A720-A7FF',
  vietnamese: 'U+1EA0-1EF1',
  cyrillic: 'U+0400-045F, U+0490-0491, U+04B0-04B1, U+2116',
  'cyrillic-ext': 'U+0460-048F, U+0492-04AF, U+04B2-052F',
  greek: 'U+0370-0377, U+037A-037F, U+0384-038A, U+038C, U+038E-03A1, U+03A3-03FF',
  'greek-ext': 'U+1F00-1FFF',
};

/**
 * Rare punctuation, arrows, fractions, math, and ornaments. One font provides them for all families. Symbols
 * that East Asian text uses, such as \u203b, aren't included: they must be as wide as its letters and come
 * from the same font.
 */
export const SYMBOL_RANGES =
  'U+2012, U+2017, U+201B, U+201F, U+2021, U+2023-2024, U+2027, U+2030-2038, U+203C-2043, U+2045-205E, ' +
  'U+2070-209F, U+2100-2112, U+2114-2115, U+2117-2121, U+2123-214F, U+2150-2BFF';

/** The family that provides missing characters for others. */
export const LETTERS_OF_ALL = 'Inter';

const RANGES = Object.entries({ ...LETTER_SETS, symbols: SYMBOL_RANGES }).map(([name, ranges]) => ({
  name: name as LetterSet,
  ranges: ranges.split(', ').map(range => {
    const [first, last = first] = range.slice(2).split('-');
    return [Number.parseInt(first, 16), Number.parseInt(last, 16)];
  }),
}));

/** Returns the additional set with a character, or null if it is in the main file or in no set. */
export function letterSetOf(character: string): LetterSet | null {
  const code = character.codePointAt(0) ?? 0;
  if (code < 0x100) return null;
  const holds = ([first, last]: number[]) => code >= first && code <= last;
  return RANGES.find(({ ranges }) => ranges.some(holds))?.name ?? null;
}

/** Hyphens, fractions, and ligatures that bundled fonts lack. Their parts are available. */
export const COMPOSITE = /[\u2010\u2011\u2150-\u215e\ufb00-\ufb06]/;

export const isFraction = (character: string) => character >= '\u2150' && character <= '\u215e';

/**
 * Returns the characters to draw instead of such a composite. Fonts turn digits around a fraction slash into
 * a fraction.
 */
export function spelledOut(character: string): string {
  if (!COMPOSITE.test(character)) return character;
  const parts = character.normalize('NFKD').replace('\u2010', '-');
  // Separates the fraction from digits beside it.
  return isFraction(character) ? `\u200c${parts}\u200c` : parts;
}
