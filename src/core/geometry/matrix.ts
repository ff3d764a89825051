import type { Matrix, Point } from './types';

export const IDENTITY_MATRIX: Readonly<Matrix> = Object.freeze<Matrix>([1, 0, 0, 1, 0, 0]);

/** A new identity matrix that the caller may change. */
export function identityMatrix(): Matrix {
  return [1, 0, 0, 1, 0, 0];
}

/** The matrix that applies `second` first and then `first`. */
export function multiplyMatrix(first: Readonly<Matrix>, second: Readonly<Matrix>): Matrix {
  const [a, b, c, d, e, f] = first;
  return [
    a * second[0] + c * second[1],
    b * second[0] + d * second[1],
    a * second[2] + c * second[3],
    b * second[2] + d * second[3],
    a * second[4] + c * second[5] + e,
    b * second[4] + d * second[5] + f,
  ];
}

/** The matrix that undoes `m`; the identity for one that flattens everything and can't be undone. */
export function invertMatrix(m: Readonly<Matrix>): Matrix {
  const [a, b, c, d, e, f] = m;
  const determinant = a * d - b * c;
  if (!Number.isFinite(1 / determinant)) return identityMatrix();
  return [
    d / determinant,
    0 - b / determinant,
    0 - c / determinant,
    a / determinant,
    (c * f - d * e) / determinant,
    (b * e - a * f) / determinant,
  ];
}

export function translateMatrix(tx: number, ty: number): Matrix {
  return [1, 0, 0, 1, tx, ty];
}

/** Scaling that leaves (`cx`, `cy`) where it is. */
export function scaleMatrix(sx: number, sy = sx, cx = 0, cy = 0): Matrix {
  return [sx, 0, 0, sy, cx - sx * cx, cy - sy * cy];
}

/** Rotation about (`cx`, `cy`), clockwise on screen for positive degrees. */
export function rotateMatrix(degrees: number, cx = 0, cy = 0): Matrix {
  const cos = cosDegrees(degrees);
  const sin = sinDegrees(degrees);
  return [cos, sin, 0 - sin, cos, cx - cos * cx + sin * cy, cy - sin * cx - cos * cy];
}

/** Shear that leaves (`cx`, `cy`) where it is. */
export function skewMatrix(degreesX: number, degreesY = 0, cx = 0, cy = 0): Matrix {
  const tx = Math.tan((degreesX * Math.PI) / 180);
  const ty = Math.tan((degreesY * Math.PI) / 180);
  return [1, ty, tx, 1, 0 - tx * cy, 0 - ty * cx];
}

/** Mirrors across the line through a point at an angle; 90 swaps left and right. */
export function reflectMatrix(cx: number, cy: number, degrees: number): Matrix {
  const [cos, sin] = [cosDegrees(2 * degrees), sinDegrees(2 * degrees)];
  return [cos, sin, sin, -cos, cx - cos * cx - sin * cy, cy - sin * cx + cos * cy];
}

/** Where `m` puts the point (`x`, `y`). */
export function applyMatrix(m: Readonly<Matrix>, x: number, y: number): Point {
  return { x: m[0] * x + m[2] * y + m[4], y: m[1] * x + m[3] * y + m[5] };
}

/** What `m` makes of a direction or distance: its translation doesn't count. */
export function applyLinear(m: Readonly<Matrix>, x: number, y: number): Point {
  return { x: m[0] * x + m[2] * y, y: m[1] * x + m[3] * y };
}

/** Whether a matrix is missing or exactly the identity. */
export function isIdentityMatrix(m: Readonly<Matrix> | null | undefined): boolean {
  return !m || (m[0] === 1 && m[1] === 0 && m[2] === 0 && m[3] === 1 && m[4] === 0 && m[5] === 0);
}

/** The one factor by which stroke widths and corner radii grow when `m` scales unevenly. */
export function matrixScaleFactor(m: Readonly<Matrix>): number {
  return Math.sqrt(Math.abs(m[0] * m[3] - m[1] * m[2]));
}

/** Whether shapes stay similar to themselves: no circle becomes an ellipse. */
export const keepsAngles = ([a, b, c, d]: Readonly<Matrix>): boolean =>
  Math.abs(a * c + b * d) + Math.abs(a * a + b * b - c * c - d * d) < 1e-6 * (a * a + b * b + c * c + d * d);

/** A matrix as translation, scale, rotation and skew, both in degrees. A mirrored one has a negative `sy`. */
export function decomposeMatrix(m: Readonly<Matrix>): {
  tx: number;
  ty: number;
  rotation: number;
  sx: number;
  sy: number;
  skew: number;
} {
  const [a, b, c, d, tx, ty] = m;
  const sx = Math.sqrt(a * a + b * b);
  return {
    tx,
    ty,
    rotation: (Math.atan2(b, a) * 180) / Math.PI,
    sx,
    sy: sx === 0 ? 0 : (a * d - b * c) / sx,
    skew: sx === 0 ? 0 : (Math.atan2(a * c + b * d, sx * sx) * 180) / Math.PI,
  };
}

/** The cosine of an angle in degrees, exact at quarter turns, so that turned artwork keeps its round numbers. */
export function cosDegrees(degrees: number): number {
  const cos = Math.cos((degrees * Math.PI) / 180);
  return degrees % 90 === 0 ? Math.round(cos) + 0 : cos;
}

/** The sine of an angle in degrees, exact at quarter turns. */
export function sinDegrees(degrees: number): number {
  const sin = Math.sin((degrees * Math.PI) / 180);
  return degrees % 90 === 0 ? Math.round(sin) + 0 : sin;
}
