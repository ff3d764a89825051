/*
 * Checks how glyphs are listed, filtered and named in a font joined from several files, using
 * small fake fonts.
 */
import { expect, test } from 'vitest';
import type { ParsedFont } from '../../engines/type/fonts/parsed-font';
import { blocksOf, type GlyphFilter, glyphList, glyphName } from './glyph-lists';
import { joinFonts } from './whole-font';

/** A font with these characters after the glyph for missing ones. Dots are glyphs without a character. */
function fontOf(characters: string): ParsedFont {
  // Glyph 0 is the one for missing characters, so the character at index i has glyph i + 1.
  const glyphs = [...`.${characters}`].map((_, index) => ({ index, getPath: () => ({ commands: [] }) }));
  const encoded = [...characters].flatMap((character, i) =>
    character === '.' ? [] : [[character.codePointAt(0), i + 1]],
  );
  return {
    glyphs: { length: glyphs.length, get: (index: number) => glyphs[index] },
    // An unknown character has index -1 and so gives glyph 0.
    charToGlyphIndex: (character: string) => Math.max(0, characters.indexOf(character) + 1),
    tables: { cmap: { glyphIndexMap: Object.fromEntries(encoded) } },
  } as unknown as ParsedFont;
}

test('the glyphs of further files come behind those of the main one, each character once', () => {
  // The main font has glyphs 0 to 5. Of the others, Ω becomes 6, ж 7 and € 8, while the repeated b
  // and Ω, the dot and the null entry add nothing.
  const font = joinFonts(fontOf('Ab1.+'), [fontOf('b.Ωж'), null, fontOf('Ω€')]);
  const listed = (filter: GlyphFilter, selected = '') => glyphList(font, filter, selected);
  expect(listed('all')).toEqual([1, 2, 3, 5, 6, 7, 8]);
  expect(listed('letters')).toEqual([1, 2, 6, 7]);
  expect(listed('symbols')).toEqual([5, 8]);
  expect(listed('block:Cyrillic')).toEqual([7]);
  // The result follows the order of the selected text, without the missing question mark and the
  // second Ω.
  expect(listed('alternates', 'Ω?AΩ')).toEqual([6, 1]);
  expect(blocksOf(font)).toEqual(['Basic Latin', 'Greek and Coptic', 'Cyrillic', 'Currency Symbols']);
  expect([glyphName(font, 6), glyphName(font, 4)]).toEqual(['glyph 6 U+03A9', 'glyph 4']);
});
