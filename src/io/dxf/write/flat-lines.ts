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

/** An outline as a polygon, without points that lie on each other. */
export function polygonOf(anchors: readonly Anchor[], closed: boolean): Point[] {
  const isSame = (a: Point, b: Point) => Math.abs(a.x - b.x) < 1e-9 && Math.abs(a.y - b.y) < 1e-9;
  const all = flattenSubpath(anchors, closed, DXF_TOLERANCE);
  const points = all.filter((point, i) => !i || !isSame(point, all[i - 1]));
  if (closed && points.length > 2 && isSame(points[0], points[points.length - 1])) points.pop();
  return points;
}
