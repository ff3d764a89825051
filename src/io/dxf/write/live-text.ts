import type { TextNode } from '../../../core/document/node';
import type { Paint } from '../../../core/document/paint-types';
import type { Point } from '../../../core/geometry/types';
import { placedContours } from '../../../core/text/glyph-shapes';
import { textBars } from '../../../core/text/text-outlines';

/** A line under or through words. */
export interface WordLine {
  from: Point;
  to: Point;
  width: number;
  paint: Paint | null;
}

/**
 * The lines under and through the words of a text. The format has codes for them, which many programs show as they stand: so
 * they are lines like any other.
 */
export function wordLines(text: TextNode): WordLine[] {
  const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
  return textBars(text).flatMap(bar =>
    placedContours(bar).map(({ anchors: [a, b, c, d] }) => {
      const [long, thick] = [Math.hypot(b.x - a.x, b.y - a.y), Math.hypot(d.x - a.x, d.y - a.y)];
      const ends = long < thick ? [middle(a, b), middle(d, c)] : [middle(a, d), middle(b, c)];
      return { from: ends[0], to: ends[1], width: Math.min(long, thick), paint: bar.fill };
    }),
  );
}
