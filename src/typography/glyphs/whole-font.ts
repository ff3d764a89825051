import { LETTER_SETS, type LetterSet } from '../../engines/type/fonts/letter-sets';
import type { ParsedFont, ParsedGlyph } from '../../engines/type/fonts/parsed-font';
import { loadParsedFont } from '../../engines/type/fonts/read-fonts';
import type { GlyphFace } from './insert-glyph';

const wholeFonts = new WeakMap<ParsedFont, Promise<ParsedFont>>();

/**
 * Loads a font with all of its character sets, which are separate files. They are appended after the glyphs
 * of the main file, since texts refer to these by index.
 */
export async function loadWholeFont(face: GlyphFace): Promise<ParsedFont | null> {
  const main = await loadParsedFont(face);
  if (!main) return null;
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
  const added = new Map<string, number>();
  const glyphs: ParsedGlyph[] = [];
  for (const font of further) {
    for (let i = 1; i < (font?.glyphs.length ?? 0); i++) {
      const glyph = font!.glyphs.get(i);
      const codePoint = glyph?.unicodes?.[0] ?? glyph?.unicode;
      const character = codePoint === undefined ? '' : String.fromCodePoint(codePoint);
      if (!glyph || !character || added.has(character) || main.charToGlyphIndex(character)) continue;
      added.set(character, count + glyphs.length);
      glyphs.push(glyph);
    }
  }
  if (!glyphs.length) return main;
  return Object.assign(Object.create(main) as ParsedFont, {
    glyphs: {
      length: count + glyphs.length,
      get: (index: number) => (index < count ? main.glyphs.get(index) : glyphs[index - count]),
    },
    charToGlyphIndex: (character: string) => main.charToGlyphIndex(character) || (added.get(character) ?? 0),
  });
}
