import { getOrMake } from '../../base/get-or-make';
import { applyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import { type Camera, cross, dot, LEAST_DEPTH, perspectiveCamera, sum, type Vector } from './camera';
import type { PerspectiveGrid, PerspectivePlane } from './perspective-grid';

/** A 3×3 matrix in row order that projects points on a plane to the page. */
export type Homography = readonly number[];

/**
 * The projection of a plane. Art on the plane is stored flat, in points: `u` runs right and `v` down. At
 * (`ox`, `oy`), plane and page coordinates are the same.
 */
export interface PlaneFrame {
  plane: PerspectivePlane;
  offset: number;
  H: Homography;
  Hinv: Homography;
  cam: Camera;
  ox: number;
  oy: number;
  /** The 3D position of the origin, and the unit vectors along `u` and `v`. */
  P0: Vector;
  E1: Vector;
  E2: Vector;
  /** The plane is visible from behind. Its `u` axis is reversed, so that text isn't mirrored. */
  flipped: boolean;
}

/** Points closer to the camera than 1/60 of the viewing distance can't be edited. */
const NEAR_LIMIT = 60;

/** Art is clipped at this depth, measured in viewing distances. */
export const NEAR_DEPTH = 1 / (4 * NEAR_LIMIT);

const MOST_FRAMES = 256;
const frames = new WeakMap<PerspectiveGrid, Map<string, PlaneFrame>>();

/** Returns the frame of a plane, cached for each grid. `anchor` is the origin of its coordinates. */
export function gridPlaneFrame(
  grid: PerspectiveGrid,
  plane: PerspectivePlane,
  offset = 0,
  anchor: Readonly<{ ox: number; oy: number }> = grid,
): PlaneFrame {
  const known = getOrMake(frames, grid, () => new Map());
  const key = `${plane}|${offset}|${anchor.ox}|${anchor.oy}`;
  let frame = known.get(key);
  if (!frame) {
    if (known.size > MOST_FRAMES) known.clear();
    known.set(key, (frame = planeFrame(grid, plane, offset, anchor)));
  }
  return frame;
}

function planeFrame(
  grid: PerspectiveGrid,
  plane: PerspectivePlane,
  offset: number,
  { ox, oy }: Readonly<{ ox: number; oy: number }>,
): PlaneFrame {
  const cam = perspectiveCamera(grid);
  const { A, B, U, O } = cam;
  const back = (vector: Vector) => sum([0, 0, 0], [-1, vector]);
  const [away, along, E2] = {
    right: [B, A, back(U)] as const,
    left: [A, back(B), back(U)] as const,
    floor: grid.type === 'one' ? ([U, back(B), back(A)] as const) : ([U, A, back(B)] as const),
  }[plane];
  const P0 = sum(O, [offset, away]);
  const flipped = dot(cross(along, E2), P0) < 0;
  const E1 = flipped ? back(along) : along;
  const { px, py, d } = cam;
  const L = sum(P0, [-ox, E1], [-oy, E2]);
  const columns = [E1, E2, L];
  const H = [
    ...columns.map(([x, , z]) => d * x + px * z),
    ...columns.map(([, y, z]) => d * y + py * z),
    ...columns.map(([, , z]) => z),
  ];
  return { plane, offset, H, Hinv: inverse(H), cam, ox, oy, P0, E1, E2, flipped };
}

/** Returns the frame of a plane whose projected image was transformed on the page. */
export function frameThrough(frame: PlaneFrame, matrix: Readonly<Matrix>): PlaneFrame {
  const [a, b, c, d, e, f] = matrix;
  const { H, cam } = frame;
  const row = (x: number, y: number, w: number) => [0, 1, 2].map(i => x * H[i] + y * H[i + 3] + w * H[i + 6]);
  const through = [...row(a, c, e), ...row(b, d, f), H[6], H[7], H[8]];
  const eye = applyMatrix(matrix, cam.px, cam.py);
  return { ...frame, H: through, Hinv: inverse(through), cam: { ...cam, px: eye.x, py: eye.y } };
}

/** Returns the depth of a point: 1 at the ground point, smaller when closer, 0 or less behind the camera. */
export function planeDepthAt({ H, cam }: PlaneFrame, u: number, v: number): number {
  return (H[6] * u + H[7] * v + H[8]) / cam.d;
}

/** Projects a point on the plane to the page. Points behind the camera are moved in front of it. */
export function projectPlanePoint(
  frame: PlaneFrame,
  u: number,
  v: number,
  to: Point = { x: 0, y: 0 },
): Point {
  const { H, cam } = frame;
  const depth = H[6] * u + H[7] * v + H[8];
  const x = H[0] * u + H[1] * v + H[2];
  const y = H[3] * u + H[4] * v + H[5];
  const least = cam.d * NEAR_DEPTH;
  if (depth >= least) {
    to.x = x / depth;
    to.y = y / depth;
  } else {
    to.x = cam.px + (x - cam.px * depth) / least;
    to.y = cam.py + (y - cam.py * depth) / least;
  }
  return to;
}

/** Converts a page point to plane coordinates. Returns null beyond the horizon or too close to the camera. */
export function unprojectToPlane(frame: PlaneFrame, x: number, y: number): Point | null {
  const { Hinv } = frame;
  const w = Hinv[6] * x + Hinv[7] * y + Hinv[8];
  if (Math.abs(w) < LEAST_DEPTH) return null;
  const u = (Hinv[0] * x + Hinv[1] * y + Hinv[2]) / w;
  const v = (Hinv[3] * x + Hinv[4] * y + Hinv[5]) / w;
  return planeDepthAt(frame, u, v) > 1 / NEAR_LIMIT ? { x: u, y: v } : null;
}

/** Returns the derivatives of the projection: dx/du, dy/du, dx/dv, dy/dv. */
export function homographyJacobian(
  H: Homography,
  u: number,
  v: number,
): [number, number, number, number] | null {
  const w = H[6] * u + H[7] * v + H[8];
  if (Math.abs(w) < LEAST_DEPTH) return null;
  const x = H[0] * u + H[1] * v + H[2];
  const y = H[3] * u + H[4] * v + H[5];
  const square = w * w;
  return [
    (H[0] * w - x * H[6]) / square,
    (H[3] * w - y * H[6]) / square,
    (H[1] * w - x * H[7]) / square,
    (H[4] * w - y * H[7]) / square,
  ];
}

/** Returns how much the projection enlarges art at a point: the square root of the change in area. */
export function planeScaleAt({ H }: PlaneFrame, u: number, v: number): number {
  const slopes = homographyJacobian(H, u, v);
  return slopes ? Math.sqrt(Math.abs(slopes[0] * slopes[3] - slopes[1] * slopes[2])) : 1;
}

/**
 * Converts a page point on a plane to distances from the ground point: `a` along the right axis, `b` along
 * the left axis, `u` up.
 */
export function cameraCoordinates(
  grid: PerspectiveGrid,
  plane: PerspectivePlane,
  offset: number,
  { x, y }: Point,
): { a: number; b: number; u: number } | null {
  const frame = gridPlaneFrame(grid, plane, offset);
  const at = unprojectToPlane(frame, x, y);
  if (!at) return null;
  const { cam, P0, E1, E2, ox, oy } = frame;
  const fromGround = sum(P0, [at.x - ox, E1], [at.y - oy, E2], [-1, cam.O]);
  return { a: dot(fromGround, cam.A), b: dot(fromGround, cam.B), u: dot(fromGround, cam.U) };
}

function inverse([a, b, c, d, e, f, g, h, i]: Homography): Homography {
  const [A, B, C] = [e * i - f * h, f * g - d * i, d * h - e * g];
  const determinant = a * A + b * B + c * C;
  if (Math.abs(determinant) < 1e-18) return [1, 0, 0, 0, 1, 0, 0, 0, 1];
  return [
    A,
    c * h - b * i,
    b * f - c * e,
    B,
    a * i - c * g,
    c * d - a * f,
    C,
    b * g - a * h,
    a * e - b * d,
  ].map(value => value / determinant);
}
