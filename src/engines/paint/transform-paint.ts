import type { FreeformPaint, Paint, RadialPaint } from '../../core/document/paint-types';
import { applyLinear, applyMatrix, IDENTITY_MATRIX, multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { absoluteGradient, hasGradientVector, isGradientPaint } from './gradient';
import { linearGradient } from './placed-gradients';

/** A bounding box, or a function that is only called if it is needed. */
export type BoundsSource = Rect | null | undefined | (() => Rect | null | undefined);

/**
 * Transforms a paint with its object. A gradient that fits its object keeps doing so if the object only
 * moves. Otherwise it gets a vector, which rotates and scales with the artwork.
 */
export function transformPaint<P extends Paint | null | undefined>(
  paint: P,
  matrix: Readonly<Matrix>,
  bounds?: BoundsSource,
  options: { transformPatterns?: boolean; slantsGradients?: boolean } = {},
): P {
  if (paint?.type === 'pattern') {
    if (options.transformPatterns === false) return paint;
    return { ...paint, transform: multiplyMatrix(matrix, paint.transform ?? IDENTITY_MATRIX) };
  }
  if (paint?.type === 'freeform') {
    const isFixed = paint.frame || onlyMoves(matrix);
    const { frame } = isFixed ? paint : onBounds<FreeformPaint>(paint, bounds);
    return frame ? { ...paint, frame: multiplyMatrix(matrix, frame) } : paint;
  }
  if (!isGradientPaint(paint)) return paint;
  let placed = paint;
  if (!hasGradientVector(paint)) {
    if (onlyMoves(matrix)) return paint;
    placed = onBounds(paint, bounds);
    if (placed === paint) return paint;
  }
  const start = applyMatrix(matrix, placed.x1!, placed.y1!);
  if (placed.type === 'radial')
    return { ...placed, x1: start.x, y1: start.y, ...ellipseAfter(placed, matrix, start) };
  const end = applyMatrix(matrix, placed.x2!, placed.y2!);
  if (options.slantsGradients) {
    const [from, to] = [
      { x: placed.x1!, y: placed.y1! },
      { x: placed.x2!, y: placed.y2! },
    ];
    const seen = linearGradient([...matrix], from, to, placed.stops);
    if (seen) Object.assign(end, { x: seen.x2, y: seen.y2 });
  }
  return { ...placed, x1: start.x, y1: start.y, x2: end.x, y2: end.y };
}

function onBounds<P extends Paint>(paint: P, bounds: BoundsSource): P {
  const rect = typeof bounds === 'function' ? bounds() : bounds;
  return rect ? placedOn(paint, rect) : paint;
}

/** Fixes a paint at its present position on an object with these bounds. */
export function placedOn<P extends Paint>(paint: P, bounds: Rect): P {
  if (isGradientPaint(paint)) return absoluteGradient(paint, bounds) as P;
  const { x, y, w, h } = bounds;
  return paint.type === 'freeform' && !paint.frame ? { ...paint, frame: [w, 0, 0, h, x, y] } : paint;
}

/**
 * Returns the end, aspect ratio, and focal point of a transformed radial gradient. Its edge remains an
 * ellipse, but with other axes. The new axis closer to the old end becomes the main one.
 */
function ellipseAfter(paint: RadialPaint, matrix: Readonly<Matrix>, center: Point): Partial<RadialPaint> {
  const { aspect: ratio = 1, focal } = paint;
  const [dx, dy] = [paint.x2! - paint.x1!, paint.y2! - paint.y1!];
  const along = applyLinear(matrix, dx, dy);
  const across = applyLinear(matrix, -dy * ratio, dx * ratio);
  const difference = along.x ** 2 + along.y ** 2 - across.x ** 2 - across.y ** 2;
  const product = 2 * (along.x * across.x + along.y * across.y);
  const turn = Math.atan2(difference < 0 ? -product : product, Math.abs(difference)) / 2;
  const [cos, sin] = [Math.cos(turn), Math.sin(turn)];
  const main = { x: along.x * cos + across.x * sin, y: along.y * cos + across.y * sin };
  const other = { x: across.x * cos - along.x * sin, y: across.y * cos - along.y * sin };
  const length = Math.hypot(main.x, main.y);
  const aspect = length ? Math.hypot(other.x, other.y) / length : ratio;
  const mirrored = main.x * other.y - main.y * other.x < 0 ? -1 : 1;
  return {
    x2: center.x + main.x,
    y2: center.y + main.y,
    ...(Math.abs(aspect - ratio) > 1e-9 && { aspect }),
    ...(focal && { focal: [focal[0] * cos + focal[1] * sin, (focal[1] * cos - focal[0] * sin) * mirrored] }),
  };
}

/** Whether a matrix only translates, apart from rounding errors. */
export function onlyMoves([a, b, c, d]: Readonly<Matrix>, tolerance = 1e-9): boolean {
  return (
    Math.abs(a - 1) < tolerance &&
    Math.abs(b) < tolerance &&
    Math.abs(c) < tolerance &&
    Math.abs(d - 1) < tolerance
  );
}
