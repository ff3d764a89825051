import { simplifyPolyline } from '../../core/geometry/fit-curves';
import type { Polyline } from './polyline';
import { smoothPolyline } from './smooth-polyline';

/** Maximum distance of a smoothed edge from a straight line, in pixels. */
const UNEVEN = 1.1;
/**
 * Where straight lines approximate a curve within this distance, the length of a line times its turn is about
 * eight times the distance, whatever the size of the curve. Much larger values mean that straight edges meet.
 */
const LEAST_OF_EDGES = 2.5 * 8 * UNEVEN;

export interface BluntCornerOptions {
  /** In degrees. */
  leastTurn: number;
  /** How far pixels cut off corners. */
  rounding: number;
  smoothing: number;
}

interface Numbered {
  x: number;
  y: number;
  at: number;
}

/**
 * Adds corners where long straight edges meet at a small angle, such as those of a hexagon, to the sharp
 * corners of a line.
 */
export function withBluntCorners(
  line: Polyline,
  closed: boolean,
  sharp: readonly number[],
  { leastTurn, rounding, smoothing }: BluntCornerOptions,
): number[] {
  const n = line.xs.length;
  if (n < LEAST_OF_EDGES) return [...sharp];
  const isLoop = closed && !sharp.length;
  const ends = closed ? [...sharp] : [...new Set([0, ...sharp, n - 1])];
  if (isLoop) ends.push(farthestFromStart(line));
  if (closed) ends.push(ends[0] + n);
  const kept: Numbered[] = [];
  const outline: Numbered[] = [];
  for (let i = 1; i < ends.length; i++) {
    const { xs, ys } = smoothPolyline(line, ends[i - 1], ends[i], smoothing, isLoop);
    const stretch = xs.map((x, k) => ({ x, y: ys[k], at: (ends[i - 1] + k) % n }));
    kept.push(...simplifyPolyline(stretch, UNEVEN).slice(0, -1));
    for (const point of stretch) outline[point.at] = point;
  }
  if (!closed) kept.push({ x: line.xs[n - 1], y: line.ys[n - 1], at: n - 1 });
  const known = new Set(sharp);
  const apart = withoutCuts(kept, known, 2 * rounding + 3 * smoothing, closed);
  // Smoothing also moves corners away from their edges.
  const farthest = UNEVEN + smoothing;
  const isCorner = (each: Numbered, i: number) => {
    const before = apart[i - 1] ?? (closed && apart.at(-1));
    const after = apart[i + 1] ?? (closed && apart[0]);
    if (known.has(each.at)) return true;
    if (!before || !after || !isBetweenEdges(before, each, after, leastTurn)) return false;
    return isAlong(outline, before, each, farthest) && isAlong(outline, each, after, farthest);
  };
  return apart
    .filter(isCorner)
    .map(({ at }) => at)
    .sort((a, b) => a - b);
}

/** Merges points that are close together, as a cut-off corner has several. Keeps the middle one. */
function withoutCuts(
  points: readonly Numbered[],
  known: ReadonlySet<number>,
  near: number,
  closed: boolean,
): Numbered[] {
  const groups: Numbered[][] = [];
  for (const point of points) {
    const last = groups.at(-1)?.at(-1);
    if (last && Math.hypot(point.x - last.x, point.y - last.y) < near) groups.at(-1)!.push(point);
    else groups.push([point]);
  }
  const [first, last] = [groups[0], groups.at(-1)!];
  const isSplit =
    closed &&
    groups.length > 1 &&
    Math.hypot(first[0].x - last.at(-1)!.x, first[0].y - last.at(-1)!.y) < near;
  if (isSplit) first.unshift(...groups.pop()!);
  return groups.flatMap(group => {
    const corners = group.filter(({ at }) => known.has(at));
    return corners.length ? corners : group[group.length >> 1];
  });
}

function isBetweenEdges(a: Numbered, b: Numbered, c: Numbered, leastTurn: number): boolean {
  const [px, py, qx, qy] = [b.x - a.x, b.y - a.y, c.x - b.x, c.y - b.y];
  const turn = Math.abs(Math.atan2(px * qy - py * qx, px * qx + py * qy));
  const shorter = Math.min(Math.hypot(px, py), Math.hypot(qx, qy));
  return turn * shorter > LEAST_OF_EDGES && turn > (leastTurn * Math.PI) / 180;
}

/**
 * Returns whether the outline follows a straight edge between two points. It doesn't where the edge runs into
 * a tight curve.
 */
function isAlong(outline: readonly Numbered[], from: Numbered, to: Numbered, most: number): boolean {
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  const limit = most * Math.hypot(dx, dy);
  for (let i = from.at; i !== to.at; i = (i + 1) % outline.length)
    if (Math.abs((outline[i].x - from.x) * dy - (outline[i].y - from.y) * dx) > limit) return false;
  return true;
}

/** Returns the point farthest from the first one. If a loop has corners, this is one of them. */
function farthestFromStart({ xs, ys }: Polyline): number {
  let [farthest, most] = [0, -1];
  for (let i = 0; i < xs.length; i++) {
    const distance = (xs[i] - xs[0]) ** 2 + (ys[i] - ys[0]) ** 2;
    if (distance > most) [farthest, most] = [i, distance];
  }
  return farthest;
}
