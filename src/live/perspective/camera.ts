import { getOrMake } from '../../base/get-or-make';
import { isFiniteNumber } from '../../base/numbers';
import type { Point } from '../../core/geometry/types';
import { horizonPoints, NEW_GRID, type PerspectiveGrid, type PerspectivePlane } from './perspective-grid';

/** X points right, Y down and Z away from the viewer. The camera is at the origin. */
export type Vector = readonly [x: number, y: number, z: number];

/** The camera of a perspective grid. */
export interface Camera {
  /** The point on the page straight ahead of the camera. */
  px: number;
  py: number;
  /** The distance between the camera and the page. */
  d: number;
  /** Unit vectors along the right axis, along the left axis, and up. */
  A: Vector;
  B: Vector;
  U: Vector;
  /** The ground point. */
  O: Vector;
}

/** Points closer to the camera than this can't be projected. */
export const LEAST_DEPTH = 1e-9;

const UP: Vector = [0, -1, 0];
const cameras = new WeakMap<PerspectiveGrid, Camera>();

export function perspectiveCamera(grid: PerspectiveGrid): Camera {
  return getOrMake(cameras, grid, () => cameraOf(grid));
}

/** Returns the 3D position of a point on a plane. `a` and `b` are its distances along the plane's axes. */
export function planeWorldPoint(
  { A, B, U, O }: Camera,
  plane: PerspectivePlane,
  offset: number,
  a: number,
  b: number,
): Vector {
  if (plane === 'right') return sum(O, [offset, B], [a, A], [b, U]);
  if (plane === 'left') return sum(O, [offset, A], [a, B], [b, U]);
  return sum(O, [offset, U], [a, A], [b, B]);
}

/** Projects a point on a plane to the page. Returns null if it is behind the camera. */
export function projectGridPoint(
  camera: Camera,
  plane: PerspectivePlane,
  offset: number,
  a: number,
  b: number,
): Point | null {
  return seenAt(camera, planeWorldPoint(camera, plane, offset, a, b));
}

/** Whether a camera exists for the third vanishing point and the two on the horizon. */
export function validThirdPoint(grid: PerspectiveGrid): boolean {
  const { v3, vl = 0, vr = 0, horizon } = grid;
  const isApart = !!v3 && vl + 1 < v3.x && v3.x < vr - 1 && Math.abs(v3.y - horizon) >= 4;
  return isApart && !!threePointCamera(grid);
}

export function dot(a: Vector, b: Vector): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}

export function cross(a: Vector, b: Vector): Vector {
  return [a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]];
}

/** Returns a point plus multiples of vectors. */
export function sum(
  [x, y, z]: Vector,
  ...steps: readonly (readonly [count: number, step: Vector])[]
): Vector {
  for (const [count, step] of steps) {
    x += count * step[0];
    y += count * step[1];
    z += count * step[2];
  }
  return [x, y, z];
}

function seenAt({ px, py, d }: Camera, [x, y, z]: Vector): Point | null {
  return z > LEAST_DEPTH ? { x: px + (d * x) / z, y: py + (d * y) / z } : null;
}

function cameraOf(grid: PerspectiveGrid): Camera {
  const { type, ox, oy, horizon, vx = 0, dist } = grid;
  if (type === 'one') {
    const d = Math.max(1, dist || NEW_GRID.distance);
    return { px: vx, py: horizon, d, A: [0, 0, 1], B: [-1, 0, 0], U: UP, O: [ox - vx, oy - horizon, d] };
  }
  return (type === 'three' && threePointCamera(grid)) || twoPointCamera(grid);
}

function twoPointCamera(grid: PerspectiveGrid): Camera {
  const { ox, oy, horizon } = grid;
  const { left, right, station } = horizonPoints(grid);
  const d = Math.sqrt((station - left) * (right - station));
  return {
    px: station,
    py: horizon,
    d,
    U: UP,
    A: unit([right - station, 0, d]),
    B: unit([left - station, 0, d]),
    O: [ox - station, oy - horizon, d],
  };
}

/** The point straight ahead of the camera is the orthocenter of the triangle of vanishing points. */
function threePointCamera(grid: PerspectiveGrid): Camera | null {
  const { ox, oy, horizon, v3 } = grid;
  if (!isFiniteNumber(v3?.x) || !(Math.abs(v3.y - horizon) > 1)) return null;
  const { left, right } = horizonPoints(grid);
  const { x, y } = v3;
  const py = horizon - ((x - left) * (x - right)) / (y - horizon);
  const square = (x - left) * (right - x) - (horizon - py) ** 2;
  if (!(left < x && x < right && square > 1)) return null;
  const d = Math.sqrt(square);
  const down = unit([0, y - py, d]);
  return {
    px: x,
    py,
    d,
    A: unit([right - x, horizon - py, d]),
    B: unit([left - x, horizon - py, d]),
    U: down[1] > 0 ? [-down[0], -down[1], -down[2]] : down,
    O: [ox - x, oy - py, d],
  };
}

function unit([x, y, z]: Vector): Vector {
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}
