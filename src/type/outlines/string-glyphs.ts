import { runEnd } from '../../core/render/draw-text';
import { isSimpleTextLayout } from '../engine/layout';
import { COVERED, type ResolvedStyle, type TextLayout } from '../engine/text-types';
import type { ParsedFont } from '../fonts/parsed-font';
import { substituteGlyphs } from '../fonts/substitute-glyphs';

/**
 * Plain text reaches the canvas as strings, in which the browser joins letters to ligatures by itself. For outlines to
 * look the same, this gives the glyphs that it takes, by the offset of their first character, and `COVERED` for those
 * characters that a ligature has taken in.
 */
export function substitutesInStrings(
  layout: TextLayout,
  fontOf: (style: ResolvedStyle) => ParsedFont | undefined,
): Map<number, number> {
  const glyphs = new Map<number, number>();
  if (!isSimpleTextLayout(layout)) return glyphs;
  const { sty, disp } = layout.chars;
  for (const line of layout.lines) {
    for (let start = line.start, end = start; start < line.contentEnd; start = end) {
      end = runEnd(layout, line, start);
      const style = sty[start];
      const font = fontOf(style);
      if (!font) continue;
      // Spaced letters stay apart.
      const drawn = style.tracking ? { ...style, ligatures: false } : style;
      for (const { g, ci, n } of substituteGlyphs(font, disp.slice(start, end), drawn)) {
        if (g) glyphs.set(start + ci, g);
        for (let k = 1; k < n; k++) glyphs.set(start + ci + k, COVERED);
      }
    }
  }
  return glyphs;
}
