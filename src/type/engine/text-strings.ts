import type { TextLayout, TextLine } from './layout-types';

/** Whether drawing surfaces can space letters and words by themselves. */
export const SPACES_TEXT =
  typeof CanvasRenderingContext2D !== 'undefined' && 'wordSpacing' in CanvasRenderingContext2D.prototype;

/** A stretch of a line that is drawn at once, as a string, or glyph by glyph. */
export interface TextPiece {
  start: number;
  end: number;
  string: boolean;
}

/**
 * The pieces in which a line is drawn, up to the white space at its end. `spacesText` tells whether the strings are for
 * something that spaces letters and words by itself.
 */
export function textPieces(layout: TextLayout, line: TextLine, spacesText = SPACES_TEXT): TextPiece[] {
  const pieces: TextPiece[] = [];
  const { perGlyph } = layout.chars;
  const strings = layout.kind !== 'path' && !layout.vertical && !line.spread;
  for (let start = line.start, end = start; start < line.contentEnd; start = end) {
    const string = strings && !perGlyph?.[start] && (spacesText || !layout.chars.sty[start].tracking);
    end = string ? stringEnd(layout, line, start, spacesText) : start + 1;
    const last = pieces.at(-1);
    if (!string && last?.string === false) last.end = end;
    else pieces.push({ start, end, string });
  }
  return pieces;
}

/**
 * Where a string ends: at another style, a tab, a character moved by hand, or a space that justification widens and
 * the drawing surface doesn't, or the other way about.
 */
function stringEnd(layout: TextLayout, line: TextLine, start: number, spacesText: boolean): number {
  const { sty, size, perGlyph } = layout.chars;
  const { text } = layout;
  const unlike = spacesText ? '\u00a0' : ' ';
  const splits = (i: number) => text[i] === '\t' || (line.justified && unlike.includes(text[i]));
  let end = start + 1;
  if (sty[start].kerning || splits(start)) return end;
  while (
    end < line.contentEnd &&
    sty[end] === sty[start] &&
    size[end] === size[start] &&
    !perGlyph?.[end] &&
    !splits(end)
  )
    end++;
  return end;
}
