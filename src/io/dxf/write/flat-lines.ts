import { flattenSubpath } from '../../../core/geometry/curves';
import type { Anchor, Point } from '../../../core/geometry/types';

/** How far flattened curves may stray: a hundredth of a millimetre in points, whatever unit the file has. */
export const DXF_TOLERANCE = 0.72 / 25.4;

/** A flattened line; a closed one ends with its first point. */
export function polylineOf(anchors: readonly Anchor[], closed: boolean): Point[] {
  const points = flattenSubpath(anchors, closed, DXF_TOLERANCE);
  const [first, last] = [points[0], points[points.length - 1]];
  return closed && first && (first.x !== last.x || first.y !== last.y) ? [...points, first] : points;
}

/** Of shorter steps, in points, files round off the direction. */
const SAME = 0.0005;

/** An outline as a polygon, without points that lie on each other. */
export function polygonOf(anchors: readonly Anchor[], closed: boolean): Point[] {
  const isApart = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y) >= SAME;
  const points: Point[] = [];
  for (const point of flattenSubpath(anchors, closed, DXF_TOLERANCE))
    if (!points.length || isApart(point, points[points.length - 1])) points.push(point);
  if (closed && points.length > 2 && !isApart(points[0], points[points.length - 1])) points.pop();
  return points;
}

/**
 * A polygon that begins where both edges are long. Some programs take an outline as closed once it is back within a dot of its
 * first point, and fill what lies between its last steps and the next outline.
 */
export function startingApart(polygon: readonly Point[]): Point[] {
  const lengths = polygon.map(({ x, y }, i) => {
    const next = polygon[(i + 1) % polygon.length];
    return Math.hypot(next.x - x, next.y - y);
  });
  const shorter = lengths.map((length, i) => Math.min(length, lengths.at(i - 1)!));
  const start = shorter.indexOf(shorter.reduce((most, each) => Math.max(most, each), 0));
  return [...polygon.slice(start), ...polygon.slice(0, start)];
}
