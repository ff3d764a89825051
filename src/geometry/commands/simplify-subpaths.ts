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
import { GeomOp } from '../engine/geometry-codec';
import { runGeometry } from '../engine/run-geometry';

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
      !straight && isPolygon(anchors) ? fitCornerSplitCurves(anchors, closed, tolerance / 4, angle) : anchors,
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

/** A polygon as curves: between its corners each stretch gets as few anchors as follow it. */
export function fitCornerSplitCurves(
  anchors: Anchor[],
  closed: boolean,
  tolerance: number,
  cornerAngle = 30,
): Anchor[] {
  if (anchors.length < 3) return anchors;
  const corners = cornersOf(anchors, closed, cornerAngle);
  const first = corners[0] ?? 0;
  // The path from its first corner on; a closed one ends where it began.
  const points = closed ? [...anchors.slice(first), ...anchors.slice(0, first + 1)] : anchors;
  const cuts = closed ? corners.map(corner => corner - first) : [0, ...corners];
  if (!cuts.length) cuts.push(0);
  cuts.push(points.length - 1);

  const fitted: Anchor[] = [];
  for (let i = 1; i < cuts.length; i++) {
    const stretch = points.slice(cuts[i - 1], cuts[i] + 1);
    const [start, ...rest] = fitStretch(stretch, tolerance, closed && !corners.length);
    const shared = fitted.at(-1);
    if (shared) Object.assign(shared, { ox: start.ox, oy: start.oy });
    else fitted.push(start);
    fitted.push(...rest);
  }
  if (!closed || fitted.length < 2) return fitted;
  const { ix, iy } = fitted.pop()!;
  Object.assign(fitted[0], { ix, iy });
  return fitted;
}

/** The places at which a polygon turns by more than an angle; the ends of an open one don't count. */
function cornersOf(points: readonly Point[], closed: boolean, cornerAngle: number): number[] {
  const count = points.length;
  return [...points.keys()].filter(i => {
    if (!closed && (i === 0 || i === count - 1)) return false;
    const [a, b, c] = [points[(i + count - 1) % count], points[i], points[(i + 1) % count]];
    const [ax, ay, bx, by] = [b.x - a.x, b.y - a.y, c.x - b.x, c.y - b.y];
    const turn = Math.abs(Math.atan2(ax * by - ay * bx, ax * bx + ay * by));
    return (turn * 180) / Math.PI > cornerAngle;
  });
}

function fitStretch(points: readonly Point[], tolerance: number, loop: boolean): Anchor[] {
  const corners = points.map(({ x, y }) => makeAnchor(x, y));
  if (points.length < 3) return corners;
  const fitted = fitCurves(points, tolerance ** 2, { loop });
  // Curves that need as many anchors only bulge where the sides were straight.
  if (fitted.length >= corners.length) return corners;
  for (let i = 0; i < segmentCount(fitted, false); i++) {
    if (!isEffectivelyStraight(segmentAt(fitted, i))) continue;
    const [a, b] = [fitted[i], fitted[i + 1]];
    [a.ox, a.oy, b.ix, b.iy] = [a.x, a.y, b.x, b.y];
  }
  return fitted;
}

/** The outline as a polygon with no more corners than the tolerance asks for. */
export function straightenSubpath(anchors: readonly Anchor[], closed: boolean, tolerance: number): Anchor[] {
  const points = flattenSubpath(anchors, closed, tolerance / 4);
  const kept = simplifyPolyline(points, tolerance);
  if (closed && kept.length > 1) kept.pop();
  return kept.map(({ x, y }) => makeAnchor(x, y));
}

/** Whether a path consists of nothing but straight lines, and of enough to hide a curve. */
function isPolygon(anchors: readonly Anchor[]): boolean {
  return anchors.length > 3 && !anchors.some(anchor => hasInHandle(anchor) || hasOutHandle(anchor));
}
