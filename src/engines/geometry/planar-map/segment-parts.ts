import { cubicSubsegment, isStraightSegment } from '../../../core/geometry/curves';
import type { Rect, Segment } from '../../../core/geometry/types';

/** Returns left, top, right, and bottom of the control points. The segment never leaves this box. */
export function controlBox(c: Segment): [number, number, number, number] {
  return [
    Math.min(c[0], c[2], c[4], c[6]),
    Math.min(c[1], c[3], c[5], c[7]),
    Math.max(c[0], c[2], c[4], c[6]),
    Math.max(c[1], c[3], c[5], c[7]),
  ];
}

export function controlRect(c: Segment): Rect {
  const [left, top, right, bottom] = controlBox(c);
  return { x: left, y: top, w: right - left, h: bottom - top };
}

/**
 * Returns the part of a segment between two parameters. For straight segments, these are fractions of the
 * length, and the result is straight.
 */
export function stretchOf(c: Segment, from: number, to: number): Segment {
  if (!isStraightSegment(c)) return cubicSubsegment(c, from, to);
  const [x0, y0, , , , , x1, y1] = c;
  const start = [x0 + (x1 - x0) * from, y0 + (y1 - y0) * from] as const;
  const end = [x0 + (x1 - x0) * to, y0 + (y1 - y0) * to] as const;
  return [...start, ...start, ...end, ...end];
}
