import type { TextNode } from '../../core/document/node';
import type { Point } from '../../core/geometry/types';

/** Marks content that was written as one text object. */
export const TEXT_TAG = 'TQtext';

/** Marks the white backdrop that artwork blends with, as on the canvas. It isn't artwork itself. */
export const PAPER_TAG = 'TQpaper';

/**
 * Marks copies of artwork that overlaps from neighboring tiles of a pattern. The importer skips them. The
 * pattern's dictionary has an entry with the same name.
 */
export const REPEAT_TAG = 'TQrepeat';

/** Refers to a color that the drawn text has in the file, including its inks. */
export interface ShownColor {
  /** The index among the colors of the text, in drawing order. */
  shown: number;
  opacity?: number;
}

/** The properties of a text that its drawn content can't express. */
export interface PdfTextNote extends Partial<TextNode> {
  /** The `pattern` of a `LetterPattern`, since the letters are in the file. */
  text: string;
  order?: number[];
  /** The number of solid colors that the text has in the file. */
  colors: number;
  /**
   * The average position of the letters. If it has changed, another program has moved letters, and the note
   * is ignored.
   */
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
