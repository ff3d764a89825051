import { clamp } from '../../base/numbers';
import { cubicDerivative, cubicPoint } from '../../core/geometry/curves';
import type { Point, Segment } from '../../core/geometry/types';
import { type GridPoint, type MeshGrid, type MeshPatch, meshPatch, meshPointRgba } from './mesh-node';

/**
 * Returns a point on the Coons surface between the four edges of a patch. `u` goes from left to right and `v`
 * from top to bottom, both from 0 to 1.
 */
export function coonsPoint(
  { top, bottom, left, right, A, B, C, D }: MeshPatch<GridPoint>,
  u: number,
  v: number,
): Point {
  const [t, b, l, r] = [cubicPoint(top, u), cubicPoint(bottom, u), cubicPoint(left, v), cubicPoint(right, v)];
  const at = (axis: 'x' | 'y') =>
    (1 - v) * t[axis] +
    v * b[axis] +
    (1 - u) * l[axis] +
    u * r[axis] -
    bilinear(A[axis], B[axis], C[axis], D[axis], u, v);
  return { x: at('x'), y: at('y') };
}

/** Returns the derivatives of the surface: `su` along `u` and `tv` along `v`. */
function coonsDerivatives(
  { top, bottom, left, right, A, B, C, D }: MeshPatch<GridPoint>,
  u: number,
  v: number,
): { su: Point; tv: Point } {
  const [t, b, l, r] = [cubicPoint(top, u), cubicPoint(bottom, u), cubicPoint(left, v), cubicPoint(right, v)];
  const [dt, db] = [cubicDerivative(top, u), cubicDerivative(bottom, u)];
  const [dl, dr] = [cubicDerivative(left, v), cubicDerivative(right, v)];
  const along = (k: 'x' | 'y') =>
    (1 - v) * dt[k] + v * db[k] - l[k] + r[k] - ((1 - v) * (B[k] - A[k]) + v * (C[k] - D[k]));
  const down = (k: 'x' | 'y') =>
    -t[k] + b[k] + (1 - u) * dl[k] + u * dr[k] - ((1 - u) * (D[k] - A[k]) + u * (C[k] - B[k]));
  return { su: { x: along('x'), y: along('y') }, tv: { x: down('x'), y: down('y') } };
}

/** Returns red, green, blue and alpha at a position in a patch. Colors follow the distortion of the patch. */
export function meshColorAt(
  mesh: MeshGrid,
  i: number,
  j: number,
  s: number,
  t: number,
): [number, number, number, number] {
  const { A, B, C, D } = meshPatch(mesh, i, j);
  const [a, b, c, d] = [A, B, C, D].map(meshPointRgba);
  return [0, 1, 2, 3].map(k => bilinear(a[k], b[k], c[k], d[k], s, t)) as [number, number, number, number];
}

/** Returns the curve of the surface at a fixed `u`, from top to bottom. */
export function patchColumnCurve(
  { top, bottom, left, right, A, B, C, D }: MeshPatch<GridPoint>,
  u: number,
): Segment {
  return isoCurve(left, right, cubicPoint(top, u), cubicPoint(bottom, u), [A, B, D, C], u);
}

/** Returns the curve of the surface at a fixed `v`, from left to right. */
export function patchRowCurve(
  { top, bottom, left, right, A, B, C, D }: MeshPatch<GridPoint>,
  v: number,
): Segment {
  return isoCurve(top, bottom, cubicPoint(left, v), cubicPoint(right, v), [A, D, B, C], v);
}

/** Returns the patch coordinates of a point, or null if it is outside the patch. */
export function invertCoonsPatch(
  patch: MeshPatch<GridPoint>,
  x: number,
  y: number,
): { s: number; t: number } | null {
  const tolerance = 0.001;
  let { u, v } = nearestSample(patch, x, y);
  for (let step = 0; step < 24; step++) {
    const at = coonsPoint(patch, u, v);
    const [dx, dy] = [at.x - x, at.y - y];
    if (Math.hypot(dx, dy) < 1e-7) break;
    const { su, tv } = coonsDerivatives(patch, u, v);
    const determinant = su.x * tv.y - tv.x * su.y;
    if (Math.abs(determinant) < 1e-12) break;
    u = clamp(u - (dx * tv.y - dy * tv.x) / determinant, -0.05, 1.05);
    v = clamp(v - (dy * su.x - dx * su.y) / determinant, -0.05, 1.05);
  }
  const { A, B, D } = patch;
  const at = coonsPoint(patch, u, v);
  const reach = tolerance * Math.max(1, Math.hypot(B.x - A.x, B.y - A.y), Math.hypot(D.x - A.x, D.y - A.y));
  const inside = Math.min(u, v) >= -1e-6 && Math.max(u, v) <= 1 + 1e-6;
  if (!inside || !(Math.hypot(at.x - x, at.y - y) <= reach)) return null;
  return { s: clamp(u, 0, 1), t: clamp(v, 0, 1) };
}

/** Interpolates between four corner values, clockwise from the top left. */
export function bilinear(a: number, b: number, c: number, d: number, s: number, t: number): number {
  return (1 - t) * ((1 - s) * a + s * b) + t * ((1 - s) * d + s * c);
}

/** Returns the nearest of 9 × 9 points on a patch, as the start for a search. */
function nearestSample(patch: MeshPatch<GridPoint>, x: number, y: number): { u: number; v: number } {
  let best = { u: 0.5, v: 0.5 };
  let least = Number.POSITIVE_INFINITY;
  for (let row = 0; row <= 8; row++)
    for (let col = 0; col <= 8; col++) {
      const at = coonsPoint(patch, col / 8, row / 8);
      const distance = (at.x - x) ** 2 + (at.y - y) ** 2;
      if (distance >= least) continue;
      least = distance;
      best = { u: col / 8, v: row / 8 };
    }
  return best;
}

/**
 * Returns a curve across the surface between two opposite edges. The curve is exact, as the surface is also
 * cubic. `corners` are the starts of both edges, followed by their ends.
 */
function isoCurve(
  near: Segment,
  far: Segment,
  start: Point,
  end: Point,
  [nearStart, farStart, nearEnd, farEnd]: readonly Point[],
  t: number,
): Segment {
  const curve: number[] = [];
  for (let k = 0; k < 4; k++)
    for (const axis of ['x', 'y'] as const) {
      const at = 2 * k + (axis === 'x' ? 0 : 1);
      const first = start[axis] - (1 - t) * nearStart[axis] - t * farStart[axis];
      const last = end[axis] - (1 - t) * nearEnd[axis] - t * farEnd[axis];
      curve.push((1 - t) * near[at] + t * far[at] + (1 - k / 3) * first + (k / 3) * last);
    }
  return curve as Segment;
}
