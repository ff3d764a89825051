import { UserError } from '../../base/user-error';
import { type LetterSet, letterSetOf } from '../../engines/type/fonts/letter-sets';
import { servingFace } from '../../engines/type/fonts/load-fonts';
import { type OutlineFont, openOutlineFont } from '../../engines/type/fonts/outline-font';
import { faceReader } from '../../engines/type/fonts/read-fonts';
import { sansSerifFamily } from '../../engines/type/fonts/sans-serif';
import { styleInFont } from '../../engines/type/fonts/synthetic-italic';
import { SYMBOL_FAMILY } from '../../engines/type/layout/font-meter';
import type { TextLayout } from '../../engines/type/layout/layout-types';
import { extraGlyphs } from '../../engines/type/layout/placed-glyphs';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import type { ResolvedStyle } from '../document/text-types';

/** A font, and the set of letters that it adds to a face. The symbol font is only used for symbols. */
export interface TextFont {
  font: OutlineFont;
  letters: LetterSet | null;
}

/** The fonts of a text by face: first the font of the face itself, then those that add letters. */
export type FontsOfText = ReadonlyMap<string, readonly TextFont[]>;

const outlineFonts = faceReader(openOutlineFont);

/**
 * Loads all fonts that a text needs. Throws a `UserError` if a family has no outlines. Calls `layOut` again
 * once fonts are loaded, since the text may have been measured without them. With `letPlatformDraw`, a face
 * that is installed but whose file isn't accessible has no fonts.
 */
export async function loadFontsOfText(
  layOut: () => TextLayout,
  { letPlatformDraw = false } = {},
): Promise<FontsOfText> {
  const asking = gatherFonts(layOut, letPlatformDraw);
  let step = asking.next();
  while (!step.done) step = asking.next(await outlineFonts.load(...step.value));
  if (typeof step.value !== 'string') return step.value;
  throw new UserError(`The font "${step.value}" has no outlines available. Choose a bundled or local font.`);
}

/**
 * Like `loadFontsOfText`, but synchronous. Undefined while a font is still loading, null if one has no
 * outlines.
 */
export function fontsOfTextIfReady(layout: TextLayout): FontsOfText | null | undefined {
  const asking = gatherFonts(() => layout);
  let step = asking.next();
  while (!step.done) {
    const font = outlineFonts.loaded(...step.value);
    if (font === undefined) return undefined;
    step = asking.next(font);
  }
  return typeof step.value === 'string' ? null : step.value;
}

type AskedFont = [file: ResolvedStyle, letters?: LetterSet];

/** Requests one font after another. Returns all fonts, or the name of a family without outlines. */
function* gatherFonts(
  layOut: () => TextLayout,
  letPlatformDraw = false,
): Generator<AskedFont, FontsOfText | string, OutlineFont | null | undefined> {
  const fonts = new Map<string, TextFont[]>();
  for (const style of distinctFaceStyles(layOut())) {
    const font = yield [style];
    if (!font && !(letPlatformDraw && servingFace(style)?.face.isOneOfMany)) return style.fontFamily;
    fonts.set(faceOf(style), font ? [{ font, letters: null }] : []);
  }
  for (const ofAll of [false, true])
    for (const { style, file, letters } of furtherLetters(layOut(), fonts, ofAll)) {
      const font = yield [file, letters];
      if (font) fonts.get(faceOf(style))?.push({ font, letters });
    }
  for (const { style, standIn } of standIns(layOut(), fonts)) {
    const font = yield [standIn];
    if (font) fonts.get(faceOf(style))?.push({ font, letters: null });
  }
  return fonts;
}

/** Returns the fonts of a style, in the order in which they are tried for each character. */
export function fontsOfStyle(fonts: FontsOfText, style: ResolvedStyle): readonly TextFont[] {
  return fonts.get(faceOf(style)) ?? [];
}

function faceOf({ fontFamily, fontWeight, fontStyle }: ResolvedStyle): string {
  return `${fontFamily}|${fontWeight}|${fontStyle}`;
}

/** Returns one style for each face that a text uses. */
function distinctFaceStyles({ source, chars }: TextLayout): ResolvedStyle[] {
  const styles = styledRanges(source).map(({ style }) => style);
  // Letters missing from an italic face are drawn with the upright one.
  const set = styles.some(({ fontStyle }) => fontStyle === 'italic') ? new Set(chars.sty) : [];
  return [...new Map([...styles, ...set].map(style => [faceOf(style), style])).values()];
}

/**
 * Returns the letter sets that a text needs in addition to its fonts, with symbols last. `ofAll` returns
 * those of the common symbol font.
 */
function furtherLetters(layout: TextLayout, fonts: FontsOfText, ofAll: boolean) {
  const found = new Map<string, { style: ResolvedStyle; file: ResolvedStyle; letters: LetterSet }>();
  for (const [style, characters] of shownCharacters(layout)) {
    const own = fontsOfStyle(fonts, style);
    const file = ofAll ? { ...style, fontFamily: SYMBOL_FAMILY, fontStyle: styleInFont(style) } : style;
    for (const character of characters) {
      const letters = own.some(font => draws(font, character)) ? null : letterSetOf(character);
      if (letters) found.set(`${faceOf(style)}|${letters}`, { style, file, letters });
    }
  }
  const isSigns = ({ letters }: { letters: LetterSet }) => Number(letters === 'symbols');
  return [...found.values()].sort((a, b) => isSigns(a) - isSigns(b));
}

/**
 * Returns the styles with characters that none of their fonts contains, and the style that browsers use for
 * these.
 */
function standIns(layout: TextLayout, fonts: FontsOfText) {
  const found = new Map<string, { style: ResolvedStyle; standIn: ResolvedStyle }>();
  for (const [style, characters] of shownCharacters(layout)) {
    const own = fontsOfStyle(fonts, style);
    const isLacking = (character: string) =>
      INKED.test(character) && !own.some(font => draws(font, character));
    // Without fonts, the platform draws all letters with the right one.
    const fontFamily = own.length > 0 && characters.some(isLacking) && sansSerifFamily();
    if (fontFamily)
      found.set(faceOf(style), { style, standIn: { ...style, fontFamily, fontStyle: styleInFont(style) } });
  }
  return [...found.values()];
}

/**
 * Whether a font is used for a character. The symbol font also contains letters, but isn't used for these.
 */
const draws = ({ font, letters }: TextFont, character: string): boolean =>
  font.has(character) && (letters !== 'symbols' || letterSetOf(character) === letters);

const INKED = /[^\p{C}\p{Z}\p{M}]/u;

/** Returns the characters that a text shows in each style. */
function shownCharacters(layout: TextLayout): [style: ResolvedStyle, characters: string[]][] {
  const { disp, sty } = layout.chars;
  const shown = new Map<ResolvedStyle, Set<string>>();
  const add = (part: string, style: ResolvedStyle): void => {
    const parts = shown.get(style);
    if (parts) parts.add(part);
    else shown.set(style, new Set([part]));
  };
  for (const { start, end } of layout.lines) for (let i = start; i < end; i++) add(disp[i], sty[i]);
  for (const { ch, style } of extraGlyphs(layout)) add(ch, style);
  return Array.from(shown, ([style, parts]) => [
    style,
    [...parts].flatMap(part => Array.from(part.normalize('NFC'))),
  ]);
}
