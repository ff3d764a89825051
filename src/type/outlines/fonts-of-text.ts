import { UserError } from '../../base/user-error';
import type { ResolvedStyle } from '../../core/document/text-types';
import type { PlacedGlyph, TextLayout } from '../engine/layout-types';
import { placedGlyphs } from '../engine/placed-glyphs';
import { type LetterSet, letterSetOf, spelledOut } from '../fonts/letter-sets';
import { loadedParsedFont, loadParsedFont } from '../fonts/load-fonts';
import type { ParsedFont } from '../fonts/parsed-font';

/** Parsed fonts by the family, weight and style that the text names, and by the set of letters that they add. */
export type FontsOfText = ReadonlyMap<string, ParsedFont>;

/**
 * The fonts that a text is drawn with; fails with a message for the user when a family has no outlines, or none for a
 * character. `layOut` is asked again when fonts have come, since the text may have been measured without them.
 */
export async function loadFontsOfText(layOut: () => TextLayout): Promise<FontsOfText> {
  const fonts = await loadFacesOfText(layOut);
  const missing = missingCharacter(layOut(), fonts);
  if (missing) {
    const { ch, style } = missing;
    throw new UserError(
      `The font "${style.fontFamily}" has no outline for "${ch}". Choose another font for it.`,
    );
  }
  return fonts;
}

/** The same, whatever characters they lack. */
export async function loadFacesOfText(layOut: () => TextLayout): Promise<FontsOfText> {
  const fonts = new Map<string, ParsedFont>();
  for (const style of distinctFaceStyles(layOut())) {
    const font = await loadParsedFont(style);
    if (!font) {
      throw new UserError(
        `The font "${style.fontFamily}" has no outlines available. Choose a bundled or local font.`,
      );
    }
    fonts.set(faceOf(style), font);
  }
  for (const [face, { style, letters }] of furtherLetters(layOut(), fonts)) {
    const font = await loadParsedFont(style, letters);
    if (font) fonts.set(face, font);
  }
  return fonts;
}

/** The same at once: undefined while a font is still to be loaded, null when one lacks outlines. */
export function fontsOfTextIfReady(layout: TextLayout): FontsOfText | null | undefined {
  const fonts = new Map<string, ParsedFont>();
  for (const style of distinctFaceStyles(layout)) {
    const font = loadedParsedFont(style);
    if (!font) return font;
    fonts.set(faceOf(style), font);
  }
  for (const [face, { style, letters }] of furtherLetters(layout, fonts)) {
    const font = loadedParsedFont(style, letters);
    if (font === undefined) return undefined;
    if (font) fonts.set(face, font);
  }
  return missingCharacter(layout, fonts) ? null : fonts;
}

/** The font whose glyphs a style is drawn with, or for a character that it lacks the one that adds it. */
export function fontOfStyle(
  fonts: FontsOfText,
  style: ResolvedStyle,
  character = '',
): ParsedFont | undefined {
  const font = fonts.get(faceOf(style));
  const letters = character && !font?.charToGlyphIndex(character) ? letterSetOf(character) : null;
  return (letters && fonts.get(faceOf(style, letters))) || font;
}

/** What the fonts have for the characters that a glyph shows: themselves, or what can stand in for them. */
export function drawnCharacters(fonts: FontsOfText, style: ResolvedStyle, shown: string): string {
  const drawn = (c: string) => (fontOfStyle(fonts, style, c)?.charToGlyphIndex(c) ? c : spelledOut(c));
  return Array.from(composed(shown), drawn).join('');
}

/** Most fonts have a letter and its accent in one glyph, also where the text holds them one after the other. */
function composed(characters: string): string {
  return characters.normalize('NFC');
}

function faceOf(
  { fontFamily, fontWeight, fontStyle }: ResolvedStyle,
  letters: LetterSet | null = null,
): string {
  return `${fontFamily}|${fontWeight}|${fontStyle}${letters ? `|${letters}` : ''}`;
}

/** One style for each face that a text uses. */
function distinctFaceStyles({ chars }: TextLayout): ResolvedStyle[] {
  return [...new Map(chars.sty.filter(Boolean).map(style => [faceOf(style), style])).values()];
}

/** The sets of letters that a text needs beside the main files of its faces. */
function furtherLetters({ chars }: TextLayout, fonts: FontsOfText) {
  const found = new Map<string, { style: ResolvedStyle; letters: LetterSet }>();
  chars.disp.forEach((shown, i) => {
    if (shown < '\u0100' && shown.length < 2) return;
    const character = composed(shown);
    const style = chars.sty[i];
    const letters = fonts.get(faceOf(style))?.charToGlyphIndex(character) ? null : letterSetOf(character);
    if (letters) found.set(faceOf(style, letters), { style, letters });
  });
  return found;
}

/** The first glyph for which the canvas had to take another font. */
function missingCharacter(layout: TextLayout, fonts: FontsOfText): PlacedGlyph | undefined {
  return placedGlyphs(layout).find(
    ({ ch, glyph, style }) =>
      glyph === null &&
      fontOfStyle(fonts, style) &&
      lacksOutline(fonts, style, drawnCharacters(fonts, style, ch)),
  );
}

/** Whether one of the characters is in no font, which would only give the empty box that stands for missing ones. */
export function lacksOutline(fonts: FontsOfText, style: ResolvedStyle, characters: string): boolean {
  return Array.from(characters).some(
    c => !UNSEEN.test(c) && !fontOfStyle(fonts, style, c)?.charToGlyphIndex(c),
  );
}
const UNSEEN = /[\s\p{Default_Ignorable_Code_Point}]/u;
