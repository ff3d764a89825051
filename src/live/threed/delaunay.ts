import { type Point2, turnOf } from './rings';

export type Triangle = readonly [number, number, number];

interface Candidate {
  corners: Triangle;
  x: number;
  y: number;
  /** Squared radius of the circumscribed circle. */
  radius: number;
}

/**
 * Returns the Delaunay triangulation of the points, with corners clockwise on screen. Adds the points from
 * top to bottom, so that only the latest triangles need to be checked.
 */
export function delaunayTriangulate(points: readonly Point2[]): Triangle[] {
  if (points.length < 3) return [];
  const places = [...points, ...aroundAll(points)];
  const count = points.length;
  const order = points
    .map((_, i) => i)
    .sort((a, b) => points[a][1] - points[b][1] || points[a][0] - points[b][0]);
  let open = [candidate(places, [count, count + 1, count + 2])];
  const done: Candidate[] = [];
  for (const index of order) {
    const [x, y] = places[index];
    const rim = new Map<number, [number, number]>();
    const kept: Candidate[] = [];
    for (const triangle of open) {
      const [dx, dy] = [x - triangle.x, y - triangle.y];
      if (dy > 0 && dy * dy > triangle.radius * (1 + 1e-9)) {
        done.push(triangle);
        continue;
      }
      if (dx * dx + dy * dy >= triangle.radius * (1 + 1e-12)) {
        kept.push(triangle);
        continue;
      }
      const [a, b, c] = triangle.corners;
      for (const [from, to] of [
        [a, b],
        [b, c],
        [c, a],
      ] as const) {
        // Edges shared by two removed triangles aren't part of the hole's rim.
        const key = Math.min(from, to) * places.length + Math.max(from, to);
        if (!rim.delete(key)) rim.set(key, [from, to]);
      }
    }
    for (const [from, to] of rim.values()) kept.push(candidate(places, [from, to, index]));
    open = kept;
  }
  return [...done, ...open].flatMap(({ corners }) => {
    const [a, b, c] = corners;
    if (Math.max(a, b, c) >= count) return [];
    const turn = turnOf(places[a], places[b], places[c]);
    if (Math.abs(turn) <= 1e-12) return [];
    return [turn > 0 ? corners : ([a, c, b] as const)];
  });
}

/** Returns the corners of a triangle that contains all points. */
function aroundAll(points: readonly Point2[]): Point2[] {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const [x, y] of points) {
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  const size = Math.max(right - left, bottom - top) || 1;
  const [x, y] = [(left + right) / 2, (top + bottom) / 2];
  return [
    [x - 20 * size, y - size],
    [x, y + 20 * size],
    [x + 20 * size, y - size],
  ];
}

function candidate(places: readonly Point2[], corners: Triangle): Candidate {
  const [a, b, c] = corners.map(i => places[i]);
  const [bx, by, cx, cy] = [b[0] - a[0], b[1] - a[1], c[0] - a[0], c[1] - a[1]];
  const twice = 2 * (bx * cy - by * cx);
  if (Math.abs(twice) < 1e-18) return { corners, x: a[0], y: a[1], radius: Number.POSITIVE_INFINITY };
  const [bb, cc] = [bx * bx + by * by, cx * cx + cy * cy];
  const x = (cy * bb - by * cc) / twice;
  const y = (bx * cc - cx * bb) / twice;
  return { corners, x: a[0] + x, y: a[1] + y, radius: x * x + y * y };
}
