import type { Point } from '../../../core/geometry/types';

/** Returns the convex hull of the pixels in a region. */
export function regionHull(region: Uint8Array, width: number, height: number): Point[] {
  const corners: Point[] = [];
  for (let y = 0; y < height; y++) {
    const row = region.subarray(y * width, (y + 1) * width);
    const first = row.indexOf(1);
    if (first < 0) continue;
    const end = row.lastIndexOf(1) + 1;
    for (const x of [first, end]) corners.push({ x, y }, { x, y: y + 1 });
  }
  return convexHull(corners);
}

/** Returns the convex hull of points. */
export function convexHull(points: readonly Point[]): Point[] {
  const sorted = points.toSorted((p, q) => p.x - q.x || p.y - q.y);
  if (sorted.length < 3) return sorted;
  const chain = (along: readonly Point[]): Point[] => {
    const kept: Point[] = [];
    for (const point of along) {
      while (kept.length > 1 && turn(kept.at(-2)!, kept.at(-1)!, point) <= 0) kept.pop();
      kept.push(point);
    }
    return kept.slice(0, -1);
  };
  return [...chain(sorted), ...chain(sorted.toReversed())];
}

function turn(from: Point, over: Point, to: Point): number {
  return (over.x - from.x) * (to.y - from.y) - (over.y - from.y) * (to.x - from.x);
}

export function polygonArea(points: readonly Point[]): number {
  const doubled = points.reduce((sum, { x, y }, i) => {
    const next = points[(i + 1) % points.length];
    return sum + x * next.y - next.x * y;
  }, 0);
  return Math.abs(doubled) / 2;
}

const MOST_PASSES = 50;

/** Returns the corners of the largest quad in a hull, or null if the hull has fewer than four corners. */
export function largestInscribedQuad(hull: readonly Point[]): Point[] | null {
  const n = hull.length;
  if (n < 4) return null;
  let quad = startingCorners(hull);
  const areaOf = (indexes: readonly number[]) => polygonArea(indexes.map(index => hull[index]));
  let best = areaOf(quad);
  for (let pass = 0, improves = true; improves && pass < MOST_PASSES; pass++) {
    improves = false;
    for (let slot = 0; slot < 4; slot++) {
      const end = quad[(slot + 1) % 4];
      for (let index = (quad[(slot + 3) % 4] + 1) % n; index !== end; index = (index + 1) % n) {
        const tried = quad.with(slot, index);
        const area = areaOf(tried);
        if (area <= best + 1e-9) continue;
        [quad, best, improves] = [tried, area, true];
      }
    }
  }
  return quad.map(index => hull[index]);
}

/**
 * Returns the hull corners closest to the corners of the page. If these aren't four different ones, returns
 * corners at equal intervals.
 */
function startingCorners(hull: readonly Point[]): number[] {
  const furthest = [
    [-1, -1],
    [1, -1],
    [1, 1],
    [-1, 1],
  ].map(([dx, dy]) => {
    const reach = hull.map(({ x, y }) => x * dx + y * dy);
    return reach.indexOf(Math.max(...reach));
  });
  const quarters = [0, 1, 2, 3].map(quarter => Math.floor((quarter * hull.length) / 4));
  return (new Set(furthest).size === 4 ? furthest : quarters).toSorted((a, b) => a - b);
}
