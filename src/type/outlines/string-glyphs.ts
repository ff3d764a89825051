import { glyphMatrix } from '../engine/placed-glyphs';
import type { TextPiece } from '../engine/text-strings';
import type { PlacedGlyph, TextLayout, TextLine } from '../engine/text-types';
import type { ParsedFont, ParsedGlyph } from '../fonts/parsed-font';
import { substituteGlyphs } from '../fonts/substitute-glyphs';

/** What the outline of a glyph needs of its place. */
export type OutlinedGlyph = Pick<PlacedGlyph, 'i' | 'ch' | 'glyph' | 'style' | 'size' | 'm'>;

/**
 * The glyphs of a piece that the canvas draws as a string, in which the browser joins letters to ligatures by itself.
 * Taking the same ones makes the outlines look the same.
 */
export function glyphsOfString(
  layout: TextLayout,
  line: TextLine,
  { start, end }: TextPiece,
  font: ParsedFont,
): OutlinedGlyph[] {
  const { disp, sty, size, ligature } = layout.chars;
  const style = sty[start];
  // Spaced letters stay as they are.
  const drawn = style.tracking ? { ...style, ligatures: false, contextual: false } : style;
  const scale = ((size[start] / (font.unitsPerEm || 1000)) * (style.horizontalScale ?? 100)) / 100;
  let previous: ParsedGlyph | undefined;
  let pen = 0;
  return substituteGlyphs(font, disp.slice(start, end), drawn).map(({ g, ci }) => {
    const i = start + ci;
    const m = glyphMatrix(layout, line, i);
    const glyph = g ? font.glyphs.get(g) : undefined;
    // The layout knows where a word begins and how wide it is, but not where letters stand that have joined.
    if (ligature && glyph && previous && disp[i] !== ' ') {
      pen += font.getKerningValue(previous, glyph) * scale;
      m[4] = pen;
    }
    pen = m[4] + (glyph?.advanceWidth ?? 0) * scale;
    previous = disp[i] === ' ' ? undefined : glyph;
    return { i, ch: disp[i], glyph: g || null, style, size: size[i], m };
  });
}
