import type { Matrix, Point } from './types';

export const IDENTITY_MATRIX: Readonly<Matrix> = Object.freeze<Matrix>([1, 0, 0, 1, 0, 0]);

/** Returns a new identity matrix, which the caller may modify. */
export function identityMatrix(): Matrix {
  return [1, 0, 0, 1, 0, 0];
}

/** Returns the matrix that applies `second` first and then `first`. */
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

/** Returns the inverse of `m`, or the identity if `m` can't be inverted. */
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

/** Returns a matrix that scales around (`cx`, `cy`). */
export function scaleMatrix(sx: number, sy = sx, cx = 0, cy = 0): Matrix {
  return [sx, 0, 0, sy, cx - sx * cx, cy - sy * cy];
}

/** Returns a matrix that rotates around (`cx`, `cy`). Positive degrees are clockwise on screen. */
export function rotateMatrix(degrees: number, cx = 0, cy = 0): Matrix {
  const cos = cosDegrees(degrees);
  const sin = sinDegrees(degrees);
  return [cos, sin, 0 - sin, cos, cx - cos * cx + sin * cy, cy - sin * cx - cos * cy];
}

/** Returns a matrix that skews around (`cx`, `cy`). */
export function skewMatrix(degreesX: number, degreesY = 0, cx = 0, cy = 0): Matrix {
  const tx = Math.tan((degreesX * Math.PI) / 180);
  const ty = Math.tan((degreesY * Math.PI) / 180);
  return [1, ty, tx, 1, 0 - tx * cy, 0 - ty * cx];
}

/** Returns a matrix that mirrors across the line through a point at an angle; 90 swaps left and right. */
export function reflectMatrix(cx: number, cy: number, degrees: number): Matrix {
  const [cos, sin] = [cosDegrees(2 * degrees), sinDegrees(2 * degrees)];
  return [cos, sin, sin, -cos, cx - cos * cx - sin * cy, cy - sin * cx + cos * cy];
}

/** Transforms the point (`x`, `y`) by `m`. */
export function applyMatrix(m: Readonly<Matrix>, x: number, y: number): Point {
  return { x: m[0] * x + m[2] * y + m[4], y: m[1] * x + m[3] * y + m[5] };
}

/** Transforms a direction or distance by `m`, without the translation. */
export function applyLinear(m: Readonly<Matrix>, x: number, y: number): Point {
  return { x: m[0] * x + m[2] * y, y: m[1] * x + m[3] * y };
}

/** Whether a matrix is missing or exactly the identity. */
export function isIdentityMatrix(m: Readonly<Matrix> | null | undefined): boolean {
  return !m || (m[0] === 1 && m[1] === 0 && m[2] === 0 && m[3] === 1 && m[4] === 0 && m[5] === 0);
}

/** Returns the average scale of `m`, by which stroke widths and corner radii grow. */
export function matrixScaleFactor(m: Readonly<Matrix>): number {
  return Math.sqrt(Math.abs(m[0] * m[3] - m[1] * m[2]));
}

/** Whether a matrix preserves angles, so that circles stay circles. */
export const keepsAngles = ([a, b, c, d]: Readonly<Matrix>): boolean =>
  Math.abs(a * c + b * d) + Math.abs(a * a + b * b - c * c - d * d) < 1e-6 * (a * a + b * b + c * c + d * d);

/**
 * Splits a matrix into translation, scale, rotation and skew, both in degrees. If it mirrors, `sy` is
 * negative.
 */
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

/**
 * Returns the cosine of an angle in degrees. Exact at quarter turns, so that rotated artwork keeps round
 * numbers.
 */
export function cosDegrees(degrees: number): number {
  const cos = Math.cos((degrees * Math.PI) / 180);
  return degrees % 90 === 0 ? Math.round(cos) + 0 : cos;
}

/** Returns the sine of an angle in degrees. Exact at quarter turns. */
export function sinDegrees(degrees: number): number {
  const sin = Math.sin((degrees * Math.PI) / 180);
  return degrees % 90 === 0 ? Math.round(sin) + 0 : sin;
}
