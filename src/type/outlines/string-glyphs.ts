import type { PlacedGlyph, TextLayout, TextLine } from '../engine/layout-types';
import { glyphMatrix } from '../engine/placed-glyphs';
import type { TextPiece } from '../engine/text-strings';
import type { ParsedFont } from '../fonts/parsed-font';
import { fractionParts, substituteGlyphs } from '../fonts/substitute-glyphs';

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
  const { disp, sty, size, kern, ligature } = layout.chars;
  const style = sty[start];
  // Spaced letters stay as they are.
  const drawn = style.tracking ? { ...style, ligatures: false, contextual: false } : style;
  const scale = ((size[start] / (font.unitsPerEm || 1000)) * (style.horizontalScale ?? 100)) / 100;
  const glyphs: OutlinedGlyph[] = [];
  const fractions = fractionParts(disp.slice(start, end));
  const tracking = (style.tracking / 1000) * style.fontSize;
  /** Where the glyph before ends, inside a word. */
  let pen: number | null = null;
  for (const { g, ci, n } of substituteGlyphs(font, disp.slice(start, end), drawn)) {
    const i = start + ci;
    if (!disp[i].trim()) {
      pen = null;
      continue;
    }
    const m = glyphMatrix(layout, line, i);
    // The layout knows where a word begins and how wide it is, but not where letters stand that have joined.
    if (pen !== null && fractions[ci] && fractions[ci - 1]) m[4] = pen + tracking;
    else if (ligature && pen !== null) m[4] = pen + kern[i];
    const advance = g ? font.glyphs.get(g)?.advanceWidth : undefined;
    pen = advance === undefined ? null : m[4] + advance * scale;
    const ch = g ? disp.slice(i, i + n).join('') : disp[i];
    glyphs.push({ i, ch, glyph: g || null, style, size: size[i], m });
  }
  return glyphs;
}
