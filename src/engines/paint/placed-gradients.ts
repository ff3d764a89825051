import { roundTo } from '../../base/numbers';
import type { GradientPaint, GradientStop, RadialPaint } from '../../core/document/paint-types';
import { applyLinear, applyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point } from '../../core/geometry/types';
import { angleOfVector } from './gradient';

interface Circle extends Point {
  r: number;
}

/** A radial gradient as in files, with a focus circle and an outer circle. */
export interface GradientCircles extends Circle {
  focus: Circle;
}

/** Converts a transformed linear gradient from a file. Returns null if it has no direction. */
export function linearGradient(
  matrix: Matrix,
  from: Point,
  to: Point,
  stops: GradientStop[],
): GradientPaint | null {
  const [a, b, c, d] = matrix;
  const determinant = a * d - b * c;
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  // The matrix maps the lines of equal color. The gradient's vector is perpendicular to them.
  const [nx, ny] = [(d * dx - b * dy) / determinant, (a * dy - c * dx) / determinant];
  const stretch = (dx * dx + dy * dy) / (nx * nx + ny * ny);
  if (!Number.isFinite(stretch)) return null;
  const { x: x1, y: y1 } = applyMatrix(matrix, from.x, from.y);
  const [x2, y2] = [x1 + nx * stretch, y1 + ny * stretch];
  return { type: 'linear', stops, angle: angleOf(x2 - x1, y2 - y1), x1, y1, x2, y2 };
}

/**
 * Maximum distance of the focus as a fraction of the radius. This keeps it inside the outer circle, so that
 * the whole area is painted.
 */
const INSIDE = 0.99;

/**
 * Converts a transformed radial gradient. Returns null if the outer circle has no size. In a cone, the focus
 * may be outside.
 */
export function radialGradient(
  matrix: Matrix,
  { x: cx, y: cy, r, focus }: GradientCircles,
  stops: GradientStop[],
  isCone = false,
): RadialPaint | null {
  const { longest, shortest, axis } = ellipseAxes(matrix);
  const radius = r * longest;
  if (!(radius > 0 && radius < Infinity)) return null;
  const { x: x1, y: y1 } = applyMatrix(matrix, cx, cy);
  const [vx, vy] = [axis.x * radius, axis.y * radius];
  const aspect = shortest / longest;
  const paint: RadialPaint = {
    type: 'radial',
    stops,
    angle: angleOf(vx, vy),
    x1,
    y1,
    x2: x1 + vx,
    y2: y1 + vy,
    ...(Math.abs(aspect - 1) > 1e-4 && { aspect: roundTo(aspect, 5) }),
  };

  const away = applyLinear(matrix, focus.x - cx, focus.y - cy);
  const length = vx * vx + vy * vy;
  let [u, v] = [(away.x * vx + away.y * vy) / length, (away.y * vx - away.x * vy) / length / aspect];
  const distance = Math.hypot(u, v);
  if (distance > 1e-9 && Number.isFinite(distance)) {
    if (distance > INSIDE && !isCone) [u, v] = [(u * INSIDE) / distance, (v * INSIDE) / distance];
    paint.focal = [roundTo(u, 5), roundTo(v, 5)];
  }
  if (focus.r > 0) paint.focalRadius = roundTo(Math.min(1, focus.r / r), 5);
  return paint;
}

/**
 * Returns the half axes of the ellipse that a matrix makes of the unit circle, and the direction of the
 * longer one.
 */
function ellipseAxes([a, b, c, d]: Matrix): { longest: number; shortest: number; axis: Point } {
  const [xx, xy, yy] = [a * a + c * c, a * b + c * d, b * b + d * d];
  const middle = (xx + yy) / 2;
  const spread = Math.hypot((xx - yy) / 2, xy);
  const major = middle + spread;
  // Both vectors point along the axis; the longer one is less affected by rounding. A circle has no axis.
  const isCircle = spread <= 1e-9 * major;
  const [x, y] = isCircle ? [1, 0] : xx < yy ? [xy, major - xx] : [major - yy, xy];
  const size = Math.hypot(x, y);
  return {
    longest: Math.sqrt(major),
    shortest: Math.sqrt(Math.max(0, middle - spread)),
    axis: { x: x / size, y: y / size },
  };
}

function angleOf(dx: number, dy: number): number {
  return roundTo(angleOfVector(dx, dy), 3);
}
