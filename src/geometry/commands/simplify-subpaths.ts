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

/** How much of the tolerance the first fit to a polygon may use up; the rest is for joining its curves. */
const FIT_SHARE = 0.25;

export interface SimplifySettings {
  /** 0 to 100: from a tenth of the object's size down to hardly anything. */
  precision: number;
  /** Degrees. Where a path turns by more, it has a corner that stays. */
  angle: number;
  /** Makes straight lines of all curves. */
  straight: boolean;
}

/** How far a simplified path may stray, in points. */
export function simplifyTolerance(precision: number, bounds: Rect | null): number {
  const diagonal = bounds ? Math.hypot(bounds.w, bounds.h) : Math.SQRT2;
  return Math.max(0.0001, (diagonal || 1) * 10 ** (-1 - (3.5 * precision) / 100));
}

/** The same outlines with fewer anchors, one for each given one. */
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
 * A polygon as curves, which pass its points within the tolerance. Its corners stay, and so do sides that are too long
 * to be part of a curve; between them each stretch gets as few anchors as follow it.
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
  // Without any cut, a closed path is one smooth stretch from its first point back to it.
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
  // What is smaller than the tolerance must not shrink to a point.
  return fitted.length > 1 ? fitted : anchors;
}

/** The places between which a polygon can be fitted: its corners, the ends of its long sides, and those of an open one. */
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
    // By so much would an arc that turns like the polygon rise above the side.
    const turn = Math.max(...[turns[i], turns[next]].filter(each => each <= corner), 0);
    const { x, y } = points[i];
    const rise = (Math.hypot(points[next].x - x, points[next].y - y) * turn) / 8;
    if (rise > 2 * tolerance) isCut[i] = isCut[next] = true;
  }
  return [...isCut.keys()].filter(i => isCut[i]);
}

/** By how much a polygon turns at a point, in radians. */
function turnAt(points: readonly Point[], i: number): number {
  const count = points.length;
  const [a, b, c] = [points[(i + count - 1) % count], points[i % count], points[(i + 1) % count]];
  const [ax, ay, bx, by] = [b.x - a.x, b.y - a.y, c.x - b.x, c.y - b.y];
  return Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by));
}

/** Where a curve runs on from a long side it does so smoothly; at a corner nothing holds it. */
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

/** The outline as a polygon with no more corners than the tolerance asks for, but never so few that it has no area. */
function straightenSubpath(anchors: readonly Anchor[], closed: boolean, tolerance: number): Anchor[] {
  const points = flattenSubpath(anchors, closed, tolerance / 4);
  const least = Math.min(points.length, closed ? 4 : 2);
  let kept = simplifyPolyline(points, tolerance);
  for (let finer = tolerance / 2; kept.length < least && finer > 1e-9; finer /= 2)
    kept = simplifyPolyline(flattenSubpath(anchors, closed, finer / 4), finer);
  if (closed && kept.length > 1) kept.pop();
  return kept.map(({ x, y }) => makeAnchor(x, y));
}

/** Whether a path consists of nothing but straight lines, and of enough to hide a curve. */
function isPolygon(anchors: readonly Anchor[]): boolean {
  return anchors.length > 3 && !anchors.some(anchor => hasInHandle(anchor) || hasOutHandle(anchor));
}
