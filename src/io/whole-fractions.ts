import { parsedFontFor } from '../engines/type/fonts/load-fonts';
import type { PlacedGlyph } from '../engines/type/layout/layout-types';

/**
 * Puts the digits of fractions together, with the slash that means one: all programs then take the small digits of the font,
 * which they don't for single ones. The glyphs are in text order.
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
    // Some fonts have a glyph for just a few, which are characters of their own.
    return { ...glyph, ch: (glyphs.includes(glyph) && FRACTIONS.get(ch)) || ch };
  });
}

/** Whether a glyph isn't the one that its font has for the character: not all fonts make fractions. */
function isSubstitute({ glyph, ch, style }: PlacedGlyph): boolean {
  return glyph !== null && glyph !== parsedFontFor(style)?.charToGlyphIndex(ch);
}

/** The characters that stand for a fraction, by what they are made of. */
const FRACTIONS = new Map(
  Array.from('¼½¾⅐⅑⅒⅓⅔⅕⅖⅗⅘⅙⅚⅛⅜⅝⅞', character => [character.normalize('NFKD'), character]),
);
