import { flattenSubpath } from '../../../core/geometry/curves';
import type { Anchor, Point } from '../../../core/geometry/types';

/**
 * Maximum deviation of flattened curves in points: a hundredth of a millimeter, whatever the unit of the
 * file.
 */
export const DXF_TOLERANCE = 0.72 / 25.4;

/** Flattens a path to a polyline. A closed one ends with its first point. */
export function polylineOf(anchors: readonly Anchor[], closed: boolean): Point[] {
  const points = flattenSubpath(anchors, closed, DXF_TOLERANCE);
  const [first, last] = [points[0], points[points.length - 1]];
  return closed && first && (first.x !== last.x || first.y !== last.y) ? [...points, first] : points;
}

/**
 * Points closer than this are merged, since rounding in the file would change the direction between them. In
 * points.
 */
const SAME = 0.0005;

/** Flattens an outline to a polygon without duplicate points. */
export function polygonOf(anchors: readonly Anchor[], closed: boolean): Point[] {
  const isApart = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y) >= SAME;
  const points: Point[] = [];
  for (const point of flattenSubpath(anchors, closed, DXF_TOLERANCE))
    if (!points.length || isApart(point, points[points.length - 1])) points.push(point);
  if (closed && points.length > 2 && !isApart(points[0], points[points.length - 1])) points.pop();
  return points;
}

/**
 * Returns a polygon that starts at a corner with two long edges. Some programs consider an outline closed as
 * soon as it comes very close to its first point, and then fill the wrong area.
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
