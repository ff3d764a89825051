import { normalizeAngle } from '../../core/bounds/rects';

/** A point or direction: x to the right, y down, z towards the viewer. */
export type Vec3 = readonly [x: number, y: number, z: number];
/** A 3 × 3 matrix in row-major order, applied to column vectors. */
export type Mat3 = readonly number[];

export const addVec3 = (a: Vec3, b: Vec3): Vec3 => [a[0] + b[0], a[1] + b[1], a[2] + b[2]];
export const subVec3 = (a: Vec3, b: Vec3): Vec3 => [a[0] - b[0], a[1] - b[1], a[2] - b[2]];
export const scaleVec3 = (v: Vec3, by: number): Vec3 => [v[0] * by, v[1] * by, v[2] * by];
export const dotVec3 = (a: Vec3, b: Vec3): number => a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
export const lengthVec3 = (v: Vec3): number => Math.hypot(v[0], v[1], v[2]);

export const crossVec3 = (a: Vec3, b: Vec3): Vec3 => [
  a[1] * b[2] - a[2] * b[1],
  a[2] * b[0] - a[0] * b[2],
  a[0] * b[1] - a[1] * b[0],
];

export const lerpVec3 = (a: Vec3, b: Vec3, t: number): Vec3 => [
  a[0] + (b[0] - a[0]) * t,
  a[1] + (b[1] - a[1]) * t,
  a[2] + (b[2] - a[2]) * t,
];

/** Returns the direction towards the viewer for a zero vector. */
export function normalizeVec3(v: Vec3): Vec3 {
  const length = lengthVec3(v);
  return length > 1e-12 ? scaleVec3(v, 1 / length) : [0, 0, 1];
}

export function mat3MulVec3(m: Mat3, [x, y, z]: Vec3): Vec3 {
  return [m[0] * x + m[1] * y + m[2] * z, m[3] * x + m[4] * y + m[5] * z, m[6] * x + m[7] * y + m[8] * z];
}

export function mat3Multiply(a: Mat3, b: Mat3): Mat3 {
  return [0, 3, 6].flatMap(row =>
    [0, 1, 2].map(column => a[row] * b[column] + a[row + 1] * b[column + 3] + a[row + 2] * b[column + 6]),
  );
}

const RADIANS = Math.PI / 180;

/** Returns a rotation about z, then y, then x, in degrees. */
export function eulerMatrix(x = 0, y = 0, z = 0): Mat3 {
  const [cx, sx, cy, sy] = [
    Math.cos(x * RADIANS),
    Math.sin(x * RADIANS),
    Math.cos(y * RADIANS),
    Math.sin(y * RADIANS),
  ];
  const [cz, sz] = [Math.cos(z * RADIANS), Math.sin(z * RADIANS)];
  const aboutX = [1, 0, 0, 0, cx, sx, 0, -sx, cx];
  const aboutY = [cy, 0, sy, 0, 1, 0, -sy, 0, cy];
  const aboutZ = [cz, -sz, 0, sz, cz, 0, 0, 0, 1];
  return mat3Multiply(mat3Multiply(aboutX, aboutY), aboutZ);
}

/** Returns the Euler angles of a rotation, from -180 (exclusive) to 180. */
export function matrixToEuler(m: Mat3): { x: number; y: number; z: number } {
  const y = Math.asin(Math.min(1, Math.max(-1, m[2])));
  const isSteep = Math.abs(Math.cos(y)) <= 1e-6;
  const x = isSteep ? Math.atan2(-m[7], m[4]) : Math.atan2(m[5], m[8]);
  const z = isSteep ? 0 : Math.atan2(-m[1], m[0]);
  const [rotX, rotY, rotZ] = [x, y, z].map(radians => normalizeAngle(radians / RADIANS));
  return { x: rotX, y: rotY, z: rotZ };
}

export function axisAngleMatrix(axis: Vec3, angle: number): Mat3 {
  const [x, y, z] = normalizeVec3(axis);
  const c = Math.cos(angle * RADIANS);
  const s = Math.sin(angle * RADIANS);
  const k = 1 - c;
  return [
    k * x * x + c,
    k * x * y - s * z,
    k * x * z + s * y,
    k * x * y + s * z,
    k * y * y + c,
    k * y * z - s * x,
    k * x * z - s * y,
    k * y * z + s * x,
    k * z * z + c,
  ];
}

/** Returns a normal on the side where the corners are clockwise on screen. Its length is twice the area. */
export function polygonNormal(points: readonly Vec3[]): Vec3 {
  let [x, y, z] = [0, 0, 0];
  for (let i = 0; i < points.length; i++) {
    const p = points[i];
    const q = points[i + 1 < points.length ? i + 1 : 0];
    x += (p[1] - q[1]) * (p[2] + q[2]);
    y += (p[2] - q[2]) * (p[0] + q[0]);
    z += (p[0] - q[0]) * (p[1] + q[1]);
  }
  return [x, y, z];
}
