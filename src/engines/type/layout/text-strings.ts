import type { TextLayout, TextLine } from './layout-types';
import { JOINER, joinsAt } from './letter-joining';

/** Whether the canvas supports letter and word spacing. */
export const SPACES_TEXT =
  typeof CanvasRenderingContext2D !== 'undefined' && 'wordSpacing' in CanvasRenderingContext2D.prototype;

/** A part of a line that is drawn as one string or glyph by glyph. It has a single direction. */
export interface TextPiece {
  start: number;
  end: number;
  string: boolean;
  /** Whether it runs from right to left. Its position is still the left edge; see `leftEdge`. */
  rtl: boolean;
  /**
   * Whether the piece starts or ends within joined letters. `pieceString` adds a joiner there, so that the
   * letters keep their shape.
   */
  joinsBefore: boolean;
  joinsAfter: boolean;
}

/** Returns the text to draw for a piece. */
export function pieceString({ chars }: TextLayout, piece: Omit<TextPiece, 'string' | 'rtl'>): string {
  const text = chars.disp.slice(piece.start, piece.end).join('');
  return `${piece.joinsBefore ? JOINER : ''}${text}${piece.joinsAfter ? JOINER : ''}`;
}

/** Removes spaces at both ends of a piece, since some programs draw them with another width. */
export function withoutOuterSpaces({ text }: TextLayout, piece: TextPiece): TextPiece {
  let { start, end } = piece;
  while (start < end - 1 && text[start] === ' ') start++;
  while (end > start + 1 && text[end - 1] === ' ') end--;
  return { ...piece, start, end };
}

/** Returns the left edge of a range with a single direction. */
export function leftEdge({ start: first, xs, lefts }: TextLine, start: number, end: number): number {
  return lefts ? Math.min(lefts[start - first], lefts[end - 1 - first]) : xs[start - first];
}

/**
 * Splits a line into the pieces in which it is drawn, without white space at its end. `spacesText` tells
 * whether the output supports letter and word spacing.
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
 * Returns the end of a string. It ends at another style or direction, a tab, a manually kerned character, or
 * a space whose justified width the output can't reproduce.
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
