import type { TextLayout, TextLine } from './layout-types';
import { JOINER, joinsAt } from './letter-joining';

/** Whether drawing surfaces can space letters and words by themselves. */
export const SPACES_TEXT =
  typeof CanvasRenderingContext2D !== 'undefined' && 'wordSpacing' in CanvasRenderingContext2D.prototype;

/** A stretch of a line that is drawn at once, as a string, or glyph by glyph. All of it runs in one direction. */
export interface TextPiece {
  start: number;
  end: number;
  string: boolean;
  /** It runs from right to left; its place is still its left edge, as `leftEdge` answers it. */
  rtl: boolean;
  /**
   * The piece begins, or ends, within letters that are written in one stroke: its own keep the shapes that they have there.
   * `pieceString` has a joiner at such an end.
   */
  joinsBefore: boolean;
  joinsAfter: boolean;
}

/** What shows a piece when it is drawn as a string. */
export function pieceString({ chars }: TextLayout, piece: Omit<TextPiece, 'string' | 'rtl'>): string {
  const text = chars.disp.slice(piece.start, piece.end).join('');
  return `${piece.joinsBefore ? JOINER : ''}${text}${piece.joinsAfter ? JOINER : ''}`;
}

/** The piece without the spaces at its ends, which not everybody who draws text makes as wide as they are set. */
export function withoutOuterSpaces({ text }: TextLayout, piece: TextPiece): TextPiece {
  let { start, end } = piece;
  while (start < end - 1 && text[start] === ' ') start++;
  while (end > start + 1 && text[end - 1] === ' ') end--;
  return { ...piece, start, end };
}

/** Where a stretch of one direction begins on its line, seen from the left. */
export function leftEdge({ start: first, xs, lefts }: TextLine, start: number, end: number): number {
  return lefts ? Math.min(lefts[start - first], lefts[end - 1 - first]) : xs[start - first];
}

/**
 * The pieces in which a line is drawn, up to the white space at its end. `spacesText` tells whether the strings are for
 * something that spaces letters and words by itself.
 */
export function textPieces(layout: TextLayout, line: TextLine, spacesText = SPACES_TEXT): TextPiece[] {
  const pieces: TextPiece[] = [];
  const { perGlyph, levels } = layout.chars;
  const strings = layout.kind !== 'path' && !layout.vertical && !line.spread;
  for (let start = line.start, end = start; start < line.contentEnd; start = end) {
    const string = strings && !perGlyph?.[start] && (spacesText || !layout.chars.sty[start].tracking);
    end = string ? stringEnd(layout, line, start, spacesText) : start + 1;
    const last = pieces.at(-1);
    const rtl = ((levels?.[start] ?? 0) & 1) === 1;
    const joinsAfter = joinsAt(layout.text, end);
    if (!string && last?.string === false && levels?.[start] === levels?.[start - 1])
      Object.assign(last, { end, joinsAfter });
    else pieces.push({ start, end, string, rtl, joinsBefore: joinsAt(layout.text, start), joinsAfter });
  }
  return pieces;
}

/**
 * Where a string ends: at another style or direction, a tab, a character moved by hand, or a space that justification
 * widens and the drawing surface doesn't, or the other way about.
 */
function stringEnd(layout: TextLayout, line: TextLine, start: number, spacesText: boolean): number {
  const { sty, size, perGlyph, levels } = layout.chars;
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
    levels?.[end] === levels?.[start] &&
    !splits(end)
  )
    end++;
  return end;
}
