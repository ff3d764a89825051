import { clamp } from '../../base/numbers';
import { cubicDerivative, cubicPoint } from '../../core/geometry/curves';
import type { Point, Segment } from '../../core/geometry/types';
import { type GridPoint, type MeshGrid, type MeshPatch, meshPatch, meshPointRgba } from './mesh-node';

/** A point on an edge of a surface, and the derivative there. */
export interface EdgePoint {
  p: Point;
  d: Point;
}

/** A point on a surface, and the derivatives to the right and down. */
export interface SurfacePoint {
  p: Point;
  su: Point;
  sv: Point;
}

/**
 * Returns a point on the Coons surface between four edges. `u` goes from left to right and `v` from top to
 * bottom, both from 0 to 1. `edges` are the points on the top and bottom edge at `u`, and on the left and right
 * edge at `v`. The corners are clockwise from the top left.
 */
export function coonsSurface(
  { top, bottom, left, right }: Record<'top' | 'bottom' | 'left' | 'right', EdgePoint>,
  [A, B, C, D]: readonly Point[],
  u: number,
  v: number,
): SurfacePoint {
  const point = (k: 'x' | 'y') =>
    (1 - v) * top.p[k] +
    v * bottom.p[k] +
    (1 - u) * left.p[k] +
    u * right.p[k] -
    bilinear(A[k], B[k], C[k], D[k], u, v);
  const along = (k: 'x' | 'y') =>
    (1 - v) * (top.d[k] - B[k] + A[k]) + v * (bottom.d[k] - C[k] + D[k]) - left.p[k] + right.p[k];
  const down = (k: 'x' | 'y') =>
    (1 - u) * (left.d[k] - D[k] + A[k]) + u * (right.d[k] - C[k] + B[k]) - top.p[k] + bottom.p[k];
  return {
    p: { x: point('x'), y: point('y') },
    su: { x: along('x'), y: along('y') },
    sv: { x: down('x'), y: down('y') },
  };
}

function patchSurface(patch: MeshPatch<GridPoint>, u: number, v: number): SurfacePoint {
  const { top, bottom, left, right, A, B, C, D } = patch;
  const at = (edge: Segment, t: number) => ({ p: cubicPoint(edge, t), d: cubicDerivative(edge, t) });
  const edges = { top: at(top, u), bottom: at(bottom, u), left: at(left, v), right: at(right, v) };
  return coonsSurface(edges, [A, B, C, D], u, v);
}

/** Returns a point on a patch. */
export function coonsPoint(patch: MeshPatch<GridPoint>, u: number, v: number): Point {
  return patchSurface(patch, u, v).p;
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
    const { p, su, sv } = patchSurface(patch, u, v);
    const [dx, dy] = [p.x - x, p.y - y];
    if (Math.hypot(dx, dy) < 1e-7) break;
    const determinant = su.x * sv.y - sv.x * su.y;
    if (Math.abs(determinant) < 1e-12) break;
    u = clamp(u - (dx * sv.y - dy * sv.x) / determinant, -0.05, 1.05);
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
