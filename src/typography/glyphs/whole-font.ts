/*
 * Joins the main file of a font with the files of its letter sets into one font object, and keeps
 * the result for each main font.
 */
import { codePointsOf } from '../../engines/type/fonts/glyph-alternates';
import { LETTER_SETS, type LetterSet } from '../../engines/type/fonts/letter-sets';
import { servingFace } from '../../engines/type/fonts/load-fonts';
import type { ParsedFont, ParsedGlyph } from '../../engines/type/fonts/parsed-font';
import { loadParsedFont } from '../../engines/type/fonts/read-fonts';
import type { GlyphFace } from './insert-glyph';

/**
 * Holds promises rather than fonts, so calls that overlap share one join.
 */
const wholeFonts = new WeakMap<ParsedFont, Promise<ParsedFont>>();

/**
 * Loads a font with all of its character sets, which are separate files. They are appended after the glyphs
 * of the main file, since texts refer to these by index. Installed fonts are a single file.
 */
export async function loadWholeFont(face: GlyphFace): Promise<ParsedFont | null> {
  const main = await loadParsedFont(face);
  if (!main || servingFace(face)?.face.data) return main;
  let whole = wholeFonts.get(main);
  if (!whole) {
    const sets = Object.keys(LETTER_SETS) as LetterSet[];
    whole = Promise.all(sets.map(letters => loadParsedFont(face, letters))).then(further =>
      joinFonts(main, further),
    );
    wholeFonts.set(main, whole);
  }
  return whole;
}

export function joinFonts(main: ParsedFont, further: readonly (ParsedFont | null)[]): ParsedFont {
  const count = main.glyphs.length;
  const glyphs: ParsedGlyph[] = [];
  // A copy, because the main font stays in use by itself.
  const glyphIndexMap = { ...main.tables.cmap.glyphIndexMap };
  for (const font of further) {
    if (!font) continue;
    for (const [i, codePoint] of codePointsOf(font).entries()) {
      // Skips the glyph for missing characters, glyphs without a code point, and characters that
      // the main file or an earlier set already covers.
      if (!i || codePoint < 0 || glyphIndexMap[codePoint]) continue;
      // With 200 glyphs in the main file, the first added glyph gets index 200 and the second 201,
      // which `get` below reads from `glyphs[1]`.
      glyphIndexMap[codePoint] = count + glyphs.length;
      glyphs.push(font.glyphs.get(i)!);
    }
  }
  if (!glyphs.length) return main;
  // Everything not replaced here is inherited from the main font through the prototype.
  return Object.assign(Object.create(main) as ParsedFont, {
    glyphs: {
      length: count + glyphs.length,
      get: (index: number) => (index < count ? main.glyphs.get(index) : glyphs[index - count]),
    },
    charToGlyphIndex: (character: string) => glyphIndexMap[character.codePointAt(0)!] ?? 0,
    tables: { ...main.tables, cmap: { glyphIndexMap } },
  });
}
