import {
  flattenSubpath,
  hasInHandle,
  hasOutHandle,
  isEffectivelyStraight,
  makeAnchor,
  segmentAt,
  segmentCount,
} from '../../core/geometry/curves';
import { fitCurves, simplifyPolyline } from '../../core/geometry/fit-curves';
import type { Anchor, Point, Rect, Subpath } from '../../core/geometry/types';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';

/** The fraction of the tolerance that the first curve fit may use. The rest is for joining curves. */
const FIT_SHARE = 0.25;

export interface SimplifySettings {
  /** 0 to 100. The tolerance goes from a tenth of the object's size to almost zero. */
  precision: number;
  /** In degrees. Points where the path turns by more are corners and are kept. */
  angle: number;
  /** Replaces all curves with straight lines. */
  straight: boolean;
}

/** Returns the maximum deviation of a simplified path, in points. */
export function simplifyTolerance(precision: number, bounds: Rect | null): number {
  const diagonal = bounds ? Math.hypot(bounds.w, bounds.h) : Math.SQRT2;
  return Math.max(0.0001, (diagonal || 1) * 10 ** (-1 - (3.5 * precision) / 100));
}

/** Returns simplified outlines, one for each given one. */
export async function simplifySubpaths(
  subpaths: readonly Subpath[],
  tolerance: number,
  { angle, straight }: Pick<SimplifySettings, 'angle' | 'straight'>,
): Promise<Subpath[]> {
  const prepared = subpaths.map(({ anchors, closed }) => ({
    closed,
    anchors:
      !straight && isPolygon(anchors) ? fitCornerSplitCurves(anchors, closed, tolerance, angle) : anchors,
  }));
  const corner = angle >= 89.9 ? 1e9 : Math.max(0.001, Math.tan((angle * Math.PI) / 180));
  const shape = { subpaths: prepared, filled: true };
  const [result] = await runGeometry(GeomOp.SIMPLIFY, [shape], [tolerance, corner]);
  const simplified = result?.subpaths.length === prepared.length ? result.subpaths : prepared;
  if (!straight) return simplified;
  return simplified.map(({ anchors, closed }) => ({
    closed,
    anchors: straightenSubpath(anchors, closed, tolerance),
  }));
}

/**
 * Fits curves to a polygon within the tolerance, with as few anchors as possible. Corners and long straight
 * sides are kept.
 */
export function fitCornerSplitCurves(
  anchors: Anchor[],
  closed: boolean,
  tolerance: number,
  cornerAngle = 30,
): Anchor[] {
  if (anchors.length < 3) return anchors;
  const cuts = findCuts(anchors, closed, tolerance, cornerAngle);
  const count = anchors.length;
  const at = (i: number) => anchors[(i + count) % count];
  // Without cuts, a closed path is a single smooth curve.
  const isLoop = closed && !cuts.length;
  const places = closed ? [...cuts, (cuts[0] ?? 0) + count] : cuts;
  if (isLoop) places.unshift(0);

  const fitted: Anchor[] = [];
  for (let k = 1; k < places.length; k++) {
    const [from, to] = [places[k - 1], places[k]];
    const points = Array.from({ length: to - from + 1 }, (_, i) => at(from + i));
    const start = isLoop ? direction(at(-1), at(1)) : tangentAt(anchors, closed, from, -1, cornerAngle);
    const end = isLoop ? direction(at(1), at(-1)) : tangentAt(anchors, closed, to, 1, cornerAngle);
    const [first, ...rest] = fitStretch(points, tolerance, { start, end });
    const shared = fitted.at(-1);
    if (shared) Object.assign(shared, { ox: first.ox, oy: first.oy });
    else fitted.push(first);
    fitted.push(...rest);
  }
  if (!closed || fitted.length < 2) return fitted;
  const { ix, iy } = fitted.pop()!;
  Object.assign(fitted[0], { ix, iy });
  // Don't reduce a path smaller than the tolerance to a point.
  return fitted.length > 1 ? fitted : anchors;
}

/**
 * Returns the indexes between which curves are fitted: corners, the ends of long sides, and the ends of an
 * open path.
 */
function findCuts(
  points: readonly Point[],
  closed: boolean,
  tolerance: number,
  cornerAngle: number,
): number[] {
  const count = points.length;
  const turns = points.map((_, i) => (closed || (i > 0 && i < count - 1) ? turnAt(points, i) : Math.PI));
  const corner = (cornerAngle * Math.PI) / 180;
  const isCut = turns.map(turn => turn > corner);
  for (let i = 0; i < (closed ? count : count - 1); i++) {
    const next = (i + 1) % count;
    // The height above the side of an arc with the same turn.
    const turn = Math.max(...[turns[i], turns[next]].filter(each => each <= corner), 0);
    const { x, y } = points[i];
    const rise = (Math.hypot(points[next].x - x, points[next].y - y) * turn) / 8;
    if (rise > 2 * tolerance) isCut[i] = isCut[next] = true;
  }
  return [...isCut.keys()].filter(i => isCut[i]);
}

/** Returns the angle by which a polygon turns at a point, in radians. */
function turnAt(points: readonly Point[], i: number): number {
  const count = points.length;
  const [a, b, c] = [points[(i + count - 1) % count], points[i % count], points[(i + 1) % count]];
  const [ax, ay, bx, by] = [b.x - a.x, b.y - a.y, c.x - b.x, c.y - b.y];
  return Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by));
}

/** Returns the tangent for a smooth transition from a long side to a curve. Undefined at corners. */
function tangentAt(
  points: readonly Point[],
  closed: boolean,
  i: number,
  side: 1 | -1,
  cornerAngle: number,
): Point | undefined {
  const count = points.length;
  if (!closed && (i === 0 || i === count - 1)) return undefined;
  if ((turnAt(points, i) * 180) / Math.PI > cornerAngle) return undefined;
  return direction(points[(i + side + count) % count], points[i % count]);
}

function direction(from: Point, to: Point): Point | undefined {
  const length = Math.hypot(to.x - from.x, to.y - from.y);
  return length ? { x: (to.x - from.x) / length, y: (to.y - from.y) / length } : undefined;
}

function fitStretch(
  points: readonly Point[],
  tolerance: number,
  ends: { start?: Point; end?: Point },
): Anchor[] {
  if (points.length < 3) return points.map(({ x, y }) => makeAnchor(x, y));
  const fitted = fitCurves(points, (tolerance * FIT_SHARE) ** 2, ends);
  for (let i = 0; i < segmentCount(fitted, false); i++) {
    if (!isEffectivelyStraight(segmentAt(fitted, i))) continue;
    const [a, b] = [fitted[i], fitted[i + 1]];
    [a.ox, a.oy, b.ix, b.iy] = [a.x, a.y, b.x, b.y];
  }
  return fitted;
}

/**
 * Converts an outline to a polygon within the tolerance. Uses a smaller tolerance if the polygon would have
 * no area.
 */
function straightenSubpath(anchors: readonly Anchor[], closed: boolean, tolerance: number): Anchor[] {
  const points = flattenSubpath(anchors, closed, tolerance / 4);
  const least = Math.min(points.length, closed ? 4 : 2);
  let kept = simplifyPolyline(points, tolerance);
  for (let finer = tolerance / 2; kept.length < least && finer > 1e-9; finer /= 2)
    kept = simplifyPolyline(flattenSubpath(anchors, closed, finer / 4), finer);
  if (closed && kept.length > 1) kept.pop();
  return kept.map(({ x, y }) => makeAnchor(x, y));
}

/** Returns whether a path is a polygon that may approximate a curve. */
function isPolygon(anchors: readonly Anchor[]): boolean {
  return anchors.length > 3 && !anchors.some(anchor => hasInHandle(anchor) || hasOutHandle(anchor));
}
