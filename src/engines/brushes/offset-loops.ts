import { nearestShare } from '../../core/geometry/cubic';
import type { Point } from '../../core/geometry/types';
import type { OutlinePoint } from './stroke-outline';

/** A part of a path, given by distances along it. */
export type Stretch = readonly [from: number, to: number];

/** 1 for the left side of a path, -1 for the right side. */
export type SideSign = 1 | -1;

/** A point on the edge of a stroke, with the corresponding point of the path and its direction. */
export interface SidePoint extends OutlinePoint {
  px: number;
  py: number;
  tx: number;
  ty: number;
  /** The distance from the path, measured at a right angle. */
  reach: number;
  /** Whether this is a corner of the path itself, around which the inner edge turns. */
  pivot?: boolean;
}

/**
 * Removes loops from the inner edge of a stroke, which occur where the path bends more sharply than the
 * stroke is wide. `cuts` are the corresponding parts of the path.
 *
 * Loops of the path itself are kept. Loops that can't be removed because the path is too short lie inside the
 * stroke and are invisible.
 */
export function removeOffsetLoops(
  points: readonly SidePoint[],
  window: number,
): { edge: SidePoint[]; cuts: Stretch[] } {
  const kept: SidePoint[] = [];
  const cuts: Stretch[] = [];
  let i = 0;
  while (i < points.length) {
    kept.push(points[i]);
    if (i + 1 >= points.length || !runsBack(points[i], points[i + 1])) {
      i++;
      continue;
    }
    let end = i + 1;
    while (end + 1 < points.length && runsBack(points[end], points[end + 1])) end++;
    const crossing = nearestCrossing(kept, points, i, end, window);
    if (crossing) {
      cuts.push([kept[crossing.before + 1].s, points[crossing.after].s]);
      kept.length = crossing.before + 1;
      kept.push(crossing.point);
      i = crossing.after + 1;
    } else {
      for (i++; i < end; i++) kept.push(points[i]);
    }
  }
  return { edge: kept, cuts };
}

/**
 * Returns a closed edge that starts in the middle of its longest smooth part, since a bend can only be cut as
 * a whole.
 */
export function fromLongestStretch(points: readonly SidePoint[], length: number): SidePoint[] {
  let [start, end, from] = [0, 0, 0];
  for (let i = 1; i < points.length; i++) {
    if (runsBack(points[i - 1], points[i])) from = i;
    else if (points[i].s - points[from].s > points[end].s - points[start].s) [start, end] = [from, i];
  }
  if (start === end) return [...points];
  const middle = (points[start].s + points[end].s) / 2;
  const next = points.findIndex(({ s }, i) => i > start && s >= middle);
  const seam = between(points[next - 1], points[next]);
  const rest = points.slice(1, next).map(point => ({ ...point, s: point.s + length }));
  return [seam, ...points.slice(next), ...rest, { ...seam, s: seam.s + length }];
}

function between(a: SidePoint, b: SidePoint): SidePoint {
  const half = (key: 'x' | 'y' | 's' | 'px' | 'py' | 'reach') => (a[key] + b[key]) / 2;
  const place = {
    x: half('x'),
    y: half('y'),
    s: half('s'),
    px: half('px'),
    py: half('py'),
    reach: half('reach'),
  };
  return { ...a, ...place, corner: false };
}

function runsBack(a: SidePoint, b: SidePoint): boolean {
  if (a.pivot || b.pivot) return true;
  return (b.x - a.x) * (a.tx + b.tx) + (b.y - a.y) * (a.ty + b.ty) < -1e-9;
}

interface Crossing {
  point: SidePoint;
  /** The last point before the crossing, among those kept. */
  before: number;
  /** The last point that is removed. */
  after: number;
}

/** Finds the crossing that removes the least, searching from the bend in both directions. */
function nearestCrossing(
  kept: readonly SidePoint[],
  points: readonly SidePoint[],
  start: number,
  end: number,
  window: number,
): Crossing | null {
  const bend = kept.length - 1;
  const first = kept[bend].s - window;
  const last = points[end].s + window;
  for (let away = 0; ; away++) {
    let inReach = false;
    for (let back = 0; back <= away; back++) {
      const before = bend - 1 - back;
      const after = end + away - back;
      if (before < 0 || after + 1 >= points.length) continue;
      if (kept[before + 1].s < first || points[after].s > last) continue;
      inReach = true;
      const [a, b, c, d] = [kept[before], kept[before + 1], points[after], points[after + 1]];
      if (runsBack(c, d)) continue;
      const meeting = intersect(a, b, c, d);
      if (!meeting) continue;
      const bent = [...kept.slice(before), ...points.slice(start + 1, after + 2)];
      if (!isInsideStroke(bent, meeting)) continue;
      const point = { ...c, ...meeting, s: b.s, corner: true, pivot: false };
      return { point, before, after };
    }
    if (!inReach) return null;
  }
}

function intersect(a: Point, b: Point, c: Point, d: Point): Point | null {
  const [abx, aby, cdx, cdy] = [b.x - a.x, b.y - a.y, d.x - c.x, d.y - c.y];
  const cross = abx * cdy - aby * cdx;
  if (Math.abs(cross) < 1e-14) return null;
  const [acx, acy] = [c.x - a.x, c.y - a.y];
  const t = (acx * cdy - acy * cdx) / cross;
  const u = (acx * aby - acy * abx) / cross;
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? { x: a.x + abx * t, y: a.y + aby * t } : null;
}

/**
 * Whether a self-crossing part of an edge is completely covered by the stroke. Loops of the path itself have
 * visible edges.
 */
function isInsideStroke(edge: readonly SidePoint[], crossing: Point): boolean {
  const step = Math.max(1, Math.floor(edge.length / 12));
  for (let i = 1 + (step >> 1); i < edge.length - 1; i += step) {
    const { x, y, reach, pivot } = edge[i];
    const isNear = pivot || Math.hypot(x - crossing.x, y - crossing.y) < reach / 10;
    if (!isNear && !isCovered(edge, x, y)) return false;
  }
  return true;
}

/** Whether a point is covered by the stroke. */
function isCovered(edge: readonly SidePoint[], x: number, y: number): boolean {
  for (let i = 1; i < edge.length; i++) {
    const [a, b] = [edge[i - 1], edge[i]];
    const u = nearestShare(a.px, a.py, b.px, b.py, x, y);
    const [ox, oy] = [a.px + (b.px - a.px) * u - x, a.py + (b.py - a.py) * u - y];
    const reach = 0.999 * (a.reach + (b.reach - a.reach) * u);
    if (ox * ox + oy * oy < reach * reach) return true;
  }
  return false;
}

/** Returns the area of an outline, positive if it runs clockwise on screen. */
export function signedArea(points: readonly Point[]): number {
  const [{ x, y }] = points;
  let doubled = 0;
  for (let i = 1; i + 1 < points.length; i++)
    doubled += (points[i].x - x) * (points[i + 1].y - y) - (points[i + 1].x - x) * (points[i].y - y);
  return doubled / 2;
}
