import type { TextNode } from '../../core/document/node';
import type { Point } from '../../core/geometry/types';

/** Marks content that is one text of this program. */
export const TEXT_TAG = 'TQtext';

/** Marks the white on which artwork blends as on the canvas, and which is no part of it. */
export const PAPER_TAG = 'TQpaper';

/**
 * Marks the copies in a tile that its neighbours have, too. They only show how far artwork reaches beyond its own tile, which
 * an entry of this name says there.
 */
export const REPEAT_TAG = 'TQrepeat';

/** A colour of such a text: the file shows it, with its inks. */
export interface ShownColor {
  /** Its place among the colours of the text, in the order in which they are drawn. */
  shown: number;
  opacity?: number;
}

/** What the file itself doesn't say of such a text. */
export interface PdfTextNote extends Partial<TextNode> {
  /** A pattern for its letters, which the file has. */
  text: string;
  order?: number[];
  /** How many colours it shows. */
  colors: number;
  /** In the middle of where the letters begin: who has moved some of them wants them there. */
  middle: Point;
}

export function middleOf(points: readonly Point[]): Point {
  const sum = { x: 0, y: 0 };
  for (const { x, y } of points) {
    sum.x += x / points.length;
    sum.y += y / points.length;
  }
  return sum;
}
