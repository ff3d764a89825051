import { getOrMake } from '../../../base/get-or-make';
import { nearestShare } from '../../../core/geometry/cubic';
import { cubicDerivative, cubicPoint, flattenSegment } from '../../../core/geometry/curves';
import type { Point, Segment } from '../../../core/geometry/types';
import type { Pair, PlanarEdge } from './planar-types';

const POLYGON_TOLERANCE = 0.1;
const GAUSS = [
  [0.5 - 0.5 * Math.sqrt(0.6), 5 / 18],
  [0.5, 8 / 18],
  [0.5 + 0.5 * Math.sqrt(0.6), 5 / 18],
];

/** Cached data about a curve, by the identity of its array. */
interface Curve {
  /** A polyline within 0.1 pt of the curve. */
  line: Pair[];
  /** Length of its longest segment. */
  longest: number;
  /** Signed area between the curve and the origin. */
  swept: number;
  /** Intersections with other curves, computed on demand. */
  crossings: WeakMap<Segment, readonly Point[]>;
}

const curves = new WeakMap<Segment, Curve>();

export function curveOf(c: Segment): Curve {
  let curve = curves.get(c);
  if (!curve) {
    const line: Pair[] = [[c[0], c[1]]];
    flattenSegment(c, POLYGON_TOLERANCE, (_x0, _y0, x, y) => void line.push([x, y]));
    const known = { line, longest: longestPiece(line), swept: sweptArea(c), crossings: new WeakMap() };
    curves.set(c, (curve = known));
  }
  return curve;
}

/** Returns an edge as a polyline. */
export function edgePolyline({ c }: PlanarEdge): readonly Pair[] {
  return curveOf(c).line;
}

/** Whether a point may be within `reach` of a curve. Tests its polyline. */
export function mayReach(c: Segment, x: number, y: number, reach: number): boolean {
  const { line, longest } = curveOf(c);
  const most = reach + POLYGON_TOLERANCE;
  // If the point is far from vertex `i`, the next segments can't reach it and are skipped.
  for (let i = 0; i < line.length; ) {
    const far = Math.sqrt((line[i][0] - x) ** 2 + (line[i][1] - y) ** 2) - most;
    if (far <= longest) {
      if (far <= 0 || (i + 1 < line.length && distanceToPiece(line[i], line[i + 1], x, y) <= most))
        return true;
      i++;
    } else i += Math.floor(far / longest);
  }
  return false;
}

/** Returns the intersections of two curves, computed from their polylines. */
export function crossingsOf(c: Segment, other: Segment): readonly Point[] {
  const { line, crossings } = curveOf(c);
  return getOrMake(crossings, other, () => crossingsOfLines(line, curveOf(other).line));
}

function crossingsOfLines(one: readonly Pair[], two: readonly Pair[]): Point[] {
  const found: Point[] = [];
  for (let i = 1; i < one.length; i++)
    for (let k = 1; k < two.length; k++) {
      const point = crossingOf(one[i - 1], one[i], two[k - 1], two[k]);
      if (point) found.push(point);
    }
  return found;
}

function crossingOf(a: Pair, b: Pair, p: Pair, q: Pair): Point | null {
  const [dx, dy, ex, ey] = [b[0] - a[0], b[1] - a[1], q[0] - p[0], q[1] - p[1]];
  const turn = dx * ey - dy * ex;
  if (!turn) return null;
  const [x, y] = [p[0] - a[0], p[1] - a[1]];
  const t = (x * ey - y * ex) / turn;
  const u = (x * dy - y * dx) / turn;
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? { x: a[0] + t * dx, y: a[1] + t * dy } : null;
}

/** Returns the distance of a point from a straight piece. */
export function distanceToPiece([x0, y0]: Pair, [x1, y1]: Pair, x: number, y: number): number {
  const t = nearestShare(x0, y0, x1, y1, x, y);
  return Math.hypot(x0 + t * (x1 - x0) - x, y0 + t * (y1 - y0) - y);
}

function longestPiece(line: readonly Pair[]): number {
  let longest = 0;
  for (let i = 1; i < line.length; i++)
    longest = Math.max(longest, Math.hypot(line[i][0] - line[i - 1][0], line[i][1] - line[i - 1][1]));
  return longest;
}

/** Gauss quadrature with three points, which is exact for a cubic. */
function sweptArea(c: Segment): number {
  let area = 0;
  for (const [t, weight] of GAUSS) {
    const point = cubicPoint(c, t);
    const slope = cubicDerivative(c, t);
    area += (weight * (point.x * slope.y - point.y * slope.x)) / 2;
  }
  return area;
}
