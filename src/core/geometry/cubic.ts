/*
 * Arithmetic of cubic curves for hot loops. Works on plain numbers, so that nothing is allocated. `p0` to
 * `p3` are start, both control points and end of one axis.
 */

/** Lengths up to this count as zero, such as those of handles and chords. */
export const EPSILON = 1e-9;

/** Receives both ends of one straight piece of a flattened curve. */
export type PieceVisitor = (x0: number, y0: number, x1: number, y1: number) => void;

/** Returns the value of the curve at `t`. */
export function valueAt(p0: number, p1: number, p2: number, p3: number, t: number): number {
  const u = 1 - t;
  return u * u * u * p0 + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * p3;
}

/** Returns the first derivative at `t`. */
export function slopeAt(p0: number, p1: number, p2: number, p3: number, t: number): number {
  const u = 1 - t;
  return 3 * u * u * (p1 - p0) + 6 * u * t * (p2 - p1) + 3 * t * t * (p3 - p2);
}

/** Returns the second derivative at `t`. */
export function bendAt(p0: number, p1: number, p2: number, p3: number, t: number): number {
  return 6 * (1 - t) * (p2 - 2 * p1 + p0) + 6 * t * (p3 - 2 * p2 + p1);
}

/**
 * Returns a control point of the cubic curve that equals a quadratic one. `end` is the end of the curve beside
 * it, and `control` the only control point of the quadratic curve.
 */
export function cubicControl(end: number, control: number): number {
  return end + ((control - end) * 2) / 3;
}

/**
 * Returns the extreme value of one axis inside a curve, or its start value if there is none. `root` selects
 * one of the two possible extremes. The formula for the roots stays precise for curves that are almost
 * quadratic.
 */
export function turningPoint(p0: number, p1: number, p2: number, p3: number, root: 1 | -1): number {
  const a = -p0 + 3 * p1 - 3 * p2 + p3;
  const b = 2 * (p0 - 2 * p1 + p2);
  const c = p1 - p0;
  const discriminant = b * b - 4 * a * c;
  if (discriminant < 0) return p0;
  const q = -(b + (b < 0 ? -1 : 1) * Math.sqrt(discriminant)) / 2;
  const t = root > 0 ? q / a : c / q;
  return t > 0 && t < 1 ? valueAt(p0, p1, p2, p3, t) : p0;
}

/** Whether both control points are on their end points. */
export function isStraight(
  x0: number,
  y0: number,
  c1x: number,
  c1y: number,
  c2x: number,
  c2y: number,
  x1: number,
  y1: number,
): boolean {
  return (
    Math.abs(c1x - x0) <= EPSILON &&
    Math.abs(c1y - y0) <= EPSILON &&
    Math.abs(c2x - x1) <= EPSILON &&
    Math.abs(c2y - y1) <= EPSILON
  );
}

/**
 * Calls `visit` for the straight pieces that approximate a curve with an error of at most `tolerance`: 1 to
 * 512 pieces.
 */
export function flattenCurve(
  x0: number,
  y0: number,
  c1x: number,
  c1y: number,
  c2x: number,
  c2y: number,
  x1: number,
  y1: number,
  tolerance: number,
  visit: PieceVisitor,
): void {
  if (isStraight(x0, y0, c1x, c1y, c2x, c2y, x1, y1)) {
    visit(x0, y0, x1, y1);
    return;
  }
  const dx = Math.max(Math.abs(x0 - 2 * c1x + c2x), Math.abs(c1x - 2 * c2x + x1));
  const dy = Math.max(Math.abs(y0 - 2 * c1y + c2y), Math.abs(c1y - 2 * c2y + y1));
  const wanted = Math.ceil(Math.sqrt((3 * Math.sqrt(dx * dx + dy * dy)) / (4 * Math.max(tolerance, 0.0001))));
  const pieces = Math.min(512, Math.max(1, wanted));
  let fromX = x0;
  let fromY = y0;
  for (let k = 1; k <= pieces; k++) {
    const x = valueAt(x0, c1x, c2x, x1, k / pieces);
    const y = valueAt(y0, c1y, c2y, y1, k / pieces);
    visit(fromX, fromY, x, y);
    fromX = x;
    fromY = y;
  }
}

/** Returns where a straight line is nearest to a point (`x`, `y`), from 0 at its start to 1 at its end. */
export function nearestShare(x0: number, y0: number, x1: number, y1: number, x: number, y: number): number {
  const dx = x1 - x0;
  const dy = y1 - y0;
  const squared = dx * dx + dy * dy;
  return squared && Math.min(1, Math.max(0, ((x - x0) * dx + (y - y0) * dy) / squared));
}

export function distance(x0: number, y0: number, x1: number, y1: number): number {
  return Math.sqrt((x1 - x0) * (x1 - x0) + (y1 - y0) * (y1 - y0));
}
