import { parsedFontFor } from '../engines/type/fonts/read-fonts';
import type { PlacedGlyph } from '../engines/type/layout/layout-types';

/**
 * Writes the characters of a fraction in one glyph run, with the fraction slash (U+2044), so that all
 * programs use the small digits of the font. Expects the glyphs in text order.
 */
export function withWholeFractions(glyphs: readonly PlacedGlyph[]): readonly PlacedGlyph[] {
  if (!glyphs.some(({ style }) => style.fractions)) return glyphs;
  const [{ i: start }] = glyphs;
  const letters: string[] = [];
  for (const { i, ch } of glyphs) letters[i - start] = ch.length === 1 ? ch : ' ';
  const text = Array.from(letters, letter => letter ?? ' ').join('');
  let whole = glyphs;
  for (const { index, 0: ch } of text.matchAll(/\d+\/\d+/g)) {
    const isPart = ({ i }: PlacedGlyph) => i >= start + index && i < start + index + ch.length;
    const [first, ...others] = glyphs.filter(isPart);
    const isMade = [first, ...others].some(isSubstitute);
    if (!isMade || !others.every(({ style }) => style === first.style)) continue;
    whole = whole.flatMap(glyph => (glyph === first ? { ...first, ch } : isPart(glyph) ? [] : glyph));
  }
  return whole.map(glyph => {
    if (!glyph.style.fractions || !/^\d+\/\d+$/.test(glyph.ch)) return glyph;
    const ch = glyph.ch.replace('/', '\u2044');
    // A font may draw a fraction with the single glyph of a character such as ½.
    return { ...glyph, ch: (glyphs.includes(glyph) && FRACTIONS.get(ch)) || ch };
  });
}

/**
 * Returns whether a feature of the font replaced the character's usual glyph. Not all fonts support
 * fractions.
 */
function isSubstitute({ glyph, ch, style }: PlacedGlyph): boolean {
  return glyph !== null && glyph !== parsedFontFor(style)?.charToGlyphIndex(ch);
}

/** Precomposed fraction characters by their decomposition. */
const FRACTIONS = new Map(
  Array.from('¼½¾⅐⅑⅒⅓⅔⅕⅖⅗⅘⅙⅚⅛⅜⅝⅞', character => [character.normalize('NFKD'), character]),
);
