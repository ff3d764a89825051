import {
  applyMatrix,
  invertMatrix,
  isIdentityMatrix,
  multiplyMatrix,
  rotateMatrix,
} from '../geometry/matrix';
import type { Frame, Matrix, Point, Rect } from '../geometry/types';

/** Returns the smallest rectangle around both, as a new object. Null counts as empty. */
export function unionRect(a: Rect | null | undefined, b: Rect | null | undefined): Rect | null {
  if (!a) return b ? { x: b.x, y: b.y, w: b.w, h: b.h } : null;
  if (!b) return { x: a.x, y: a.y, w: a.w, h: a.h };
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  return { x, y, w: Math.max(a.x + a.w, b.x + b.w) - x, h: Math.max(a.y + a.h, b.y + b.h) - y };
}

/** Whether two rectangles overlap or touch. */
export function rectsIntersect(a: Rect, b: Rect): boolean {
  return a.x <= b.x + b.w && b.x <= a.x + a.w && a.y <= b.y + b.h && b.y <= a.y + a.h;
}

export function pointInRect({ x, y }: Point, rect: Rect): boolean {
  return x >= rect.x && x <= rect.x + rect.w && y >= rect.y && y <= rect.y + rect.h;
}

/** Whether the first rectangle contains the second. */
export function containsRect(a: Rect, b: Rect): boolean {
  return b.x >= a.x && b.y >= a.y && b.x + b.w <= a.x + a.w && b.y + b.h <= a.y + a.h;
}

/** Returns the intersection of two rectangles, or null if it has no area. */
export function intersectRect(a: Rect, b: Rect): Rect | null {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)];
  const [w, h] = [Math.min(a.x + a.w, b.x + b.w) - x, Math.min(a.y + a.h, b.y + b.h) - y];
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}

export function inflateRect(rect: Rect, margin: number): Rect {
  return { x: rect.x - margin, y: rect.y - margin, w: rect.w + 2 * margin, h: rect.h + 2 * margin };
}

export function rectCenter({ x, y, w, h }: Rect): Point {
  return { x: x + w / 2, y: y + h / 2 };
}

/** Returns the corners: top left, top right, bottom right, bottom left. */
export function rectCorners({ x, y, w, h }: Rect): [Point, Point, Point, Point] {
  return [
    { x, y },
    { x: x + w, y },
    { x: x + w, y: y + h },
    { x, y: y + h },
  ];
}

/** Returns the transformed corners: top left, top right, bottom right, bottom left. */
export function transformedRectCorners(rect: Rect, matrix: Readonly<Matrix>): [Point, Point, Point, Point] {
  const right = rect.x + rect.w;
  const bottom = rect.y + rect.h;
  return [
    applyMatrix(matrix, rect.x, rect.y),
    applyMatrix(matrix, right, rect.y),
    applyMatrix(matrix, right, bottom),
    applyMatrix(matrix, rect.x, bottom),
  ];
}

/** Returns the unrotated bounds of a transformed rectangle. Always a new object. */
export function transformRectBounds(rect: Rect, matrix: Readonly<Matrix> | null | undefined): Rect {
  if (!matrix || isIdentityMatrix(matrix)) return { x: rect.x, y: rect.y, w: rect.w, h: rect.h };
  return pointsBounds(transformedRectCorners(rect, matrix));
}

/** Returns the bounds of points. There must be at least one. */
export function pointsBounds(points: readonly Point[]): Rect {
  let [x0, y0, x1, y1] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of points) {
    if (x < x0) x0 = x;
    if (x > x1) x1 = x;
    if (y < y0) y0 = y;
    if (y > y1) y1 = y;
  }
  return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 };
}

/** Extends a rectangle to whole points. Ignores rounding errors. */
export function roundedOut({ x, y, w, h }: Rect): Rect {
  const [left, top] = [Math.floor(x + 1e-4), Math.floor(y + 1e-4)];
  return { x: left, y: top, w: Math.ceil(x + w - 1e-4) - left, h: Math.ceil(y + h - 1e-4) - top };
}

/** Returns the same direction in (−180, 180]. Removes rounding errors of whole degrees. */
export function normalizeAngle(degrees: number): number {
  const turn = ((degrees % 360) + 360) % 360;
  const angle = turn > 180 ? turn - 360 : turn;
  const whole = Math.round(angle);
  if (Math.abs(angle - whole) >= 1e-7) return angle;
  return whole === -180 ? 180 : whole + 0;
}

/**
 * Returns the direction of an angle after a matrix. For mirrored directions, returns the opposite one if that
 * is closer to 0, since both describe the same frame.
 */
export function angleThroughMatrix(degrees: number, matrix: Readonly<Matrix>): number {
  const [a, b, c, d] = matrix;
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)];
  const x = a * cos + c * sin;
  const y = b * cos + d * sin;
  if (Math.hypot(x, y) < 1e-12) return normalizeAngle(degrees);
  const direction = normalizeAngle((Math.atan2(y, x) * 180) / Math.PI);
  if (a * d - b * c >= 0) return direction;
  const opposite = normalizeAngle(direction + 180);
  return Math.abs(opposite) < Math.abs(direction) ? opposite : direction;
}

type Turned = Pick<Frame, 'angle'>;

/** Converts a document point to the coordinates of a rotated frame. */
export function toFramePoint(frame: Partial<Turned>, x: number, y: number): Point {
  return frame.angle ? applyMatrix(rotateMatrix(-frame.angle), x, y) : { x, y };
}

/** Converts a point of a rotated frame to document coordinates. */
export function fromFramePoint(frame: Partial<Turned>, x: number, y: number): Point {
  return frame.angle ? applyMatrix(rotateMatrix(frame.angle), x, y) : { x, y };
}

/** Converts a matrix in the coordinates of a rotated frame to a document matrix. */
export function frameMatrix(frame: Partial<Turned>, matrix: Matrix): Matrix {
  if (!frame.angle) return matrix;
  const turn = rotateMatrix(frame.angle);
  return multiplyMatrix(multiplyMatrix(turn, matrix), invertMatrix(turn));
}
