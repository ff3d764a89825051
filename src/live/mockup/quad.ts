import { clamp, isFiniteNumber } from '../../base/numbers';
import type { Point } from '../../core/geometry/types';
import { meshFromMapping } from '../envelope/envelope-meshes';
import type { EnvelopeMesh } from '../envelope/envelope-records';

/** Four points on the page: top left, top right, bottom right, bottom left. */
export type Quad = readonly [Point, Point, Point, Point];

/** A perspective mapping from the unit square to the page. See `applyHomography`. */
export interface Homography {
  a: number;
  b: number;
  c: number;
  d: number;
  e: number;
  f: number;
  g: number;
  h: number;
}

const EPSILON = 1e-9;

/** Maps a point of the unit square to the page. */
export function applyHomography({ a, b, c, d, e, f, g, h }: Homography, u: number, v: number): Point {
  const w = g * u + h * v + 1;
  return { x: (a * u + b * v + c) / w, y: (d * u + e * v + f) / w };
}

/** Returns the mapping from the unit square to a quad, or null if the quad has no area. */
export function squareToQuad([p0, p1, p2, p3]: Quad): Homography | null {
  const sx = p0.x - p1.x + p2.x - p3.x;
  const sy = p0.y - p1.y + p2.y - p3.y;
  let [g, h] = [0, 0];
  if (Math.abs(sx) >= EPSILON || Math.abs(sy) >= EPSILON) {
    const [dx1, dx2] = [p1.x - p2.x, p3.x - p2.x];
    const [dy1, dy2] = [p1.y - p2.y, p3.y - p2.y];
    const area = dx1 * dy2 - dx2 * dy1;
    if (Math.abs(area) < EPSILON) return null;
    g = (sx * dy2 - dx2 * sy) / area;
    h = (dx1 * sy - sx * dy1) / area;
  }
  const a = p1.x - p0.x + g * p1.x;
  const b = p3.x - p0.x + h * p3.x;
  const d = p1.y - p0.y + g * p1.y;
  const e = p3.y - p0.y + h * p3.y;
  if (!g && !h && Math.abs(a * e - b * d) < EPSILON) return null;
  return { a, b, c: p0.x, d, e, f: p0.y, g, h };
}

/** Returns whether four points form a convex quad in which no three corners are on a line. */
export function isConvexQuad(points: readonly Point[] | null | undefined): points is Quad {
  if (points?.length !== 4 || !points.every(({ x, y }) => isFiniteNumber(x) && isFiniteNumber(y)))
    return false;
  const turns = points.map((p, k) => {
    const [q, r] = [points[(k + 1) % 4], points[(k + 2) % 4]];
    return (q.x - p.x) * (r.y - p.y) - (q.y - p.y) * (r.x - p.x);
  });
  return turns.every(turn => Math.abs(turn) >= 1e-6 && turn > 0 === turns[0] > 0);
}

export function centroid(points: readonly Point[]): Point {
  const sum = (key: 'x' | 'y') => points.reduce((total, point) => total + point[key], 0) / points.length;
  return { x: sum('x'), y: sum('y') };
}

/** Sorts four points into the order of a quad, so that artwork on it is upright and not mirrored. */
export function orderQuadCorners(points: readonly Point[]): Quad {
  const { x, y } = centroid(points);
  const round = points.toSorted((p, q) => Math.atan2(p.y - y, p.x - x) - Math.atan2(q.y - y, q.x - x));
  const sums = round.map(point => point.x + point.y);
  const first = sums.indexOf(Math.min(...sums));
  return [...round.slice(first), ...round.slice(0, first)] as unknown as Quad;
}

/** Returns the number of rows and columns that a mesh needs to approximate the perspective. */
function perspectiveMeshDivisions({ g, h }: Homography): number {
  const tilt = Math.max(Math.abs(g), Math.abs(h));
  return tilt < 1e-6 ? 1 : clamp(Math.ceil(4 + 12 * tilt), 4, 12);
}

/** Creates a mesh that places artwork on a quad in perspective. Returns null if the quad has no area. */
export function perspectiveMesh(quad: Quad, divisions?: number): EnvelopeMesh | null {
  const square = squareToQuad(quad);
  if (!square) return null;
  const count = divisions ?? perspectiveMeshDivisions(square);
  return meshFromMapping((u, v) => applyHomography(square, u, v), count, count);
}

/** Returns the corners of a mesh. */
export function meshCorners({ rows, cols, points }: EnvelopeMesh): Quad {
  const last = rows * (cols + 1);
  return [points[0], points[cols], points[last + cols], points[last]].map(({ x, y }) => ({
    x,
    y,
  })) as unknown as Quad;
}

/** Returns whether a mesh is the perspective mapping of its corners, without any changes by hand. */
export function isPerspectiveMesh(mesh: EnvelopeMesh): boolean {
  const corners = meshCorners(mesh);
  const { rows, cols, points } = mesh;
  const straight = isConvexQuad(corners) && perspectiveMesh(corners, rows === cols ? rows : undefined);
  if (!straight || straight.rows !== rows || straight.cols !== cols) return false;
  const side = (key: 'x' | 'y') => {
    const values = corners.map(point => point[key]);
    return Math.max(...values) - Math.min(...values);
  };
  const slack = Math.max(0.001, 1e-4 * Math.hypot(side('x'), side('y')));
  return straight.points.every(
    ({ x, y }, k) => Math.abs(x - points[k].x) <= slack && Math.abs(y - points[k].y) <= slack,
  );
}
