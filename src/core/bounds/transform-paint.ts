import { absoluteGradient, hasGradientVector, isGradientPaint } from '../../paint/model/gradient';
import type { Paint } from '../document/paint-types';
import { applyMatrix, IDENTITY_MATRIX, multiplyMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import type { TransformOptions } from './transform-options';

/** Bounds, or a function that is called only when they are needed. */
export type BoundsSource = Rect | null | undefined | (() => Rect | null | undefined);

/**
 * A paint that follows its object through a matrix. A gradient that fits its object goes on doing so while the
 * object only moves; anything else gives it ends of its own, which turn and stretch with the artwork.
 */
export function transformPaint<P extends Paint | null | undefined>(
  paint: P,
  matrix: Readonly<Matrix>,
  bounds?: BoundsSource,
  options: TransformOptions = {},
): P {
  if (paint?.type === 'pattern') {
    if (options.transformPatterns === false) return paint;
    return { ...paint, transform: multiplyMatrix(matrix, paint.transform ?? IDENTITY_MATRIX) };
  }
  if (!isGradientPaint(paint)) return paint;
  let placed = paint;
  if (!hasGradientVector(paint)) {
    if (onlyMoves(matrix)) return paint;
    const frame = typeof bounds === 'function' ? bounds() : bounds;
    if (!frame) return paint;
    placed = absoluteGradient(paint, frame);
  }
  const start = applyMatrix(matrix, placed.x1!, placed.y1!);
  const end = applyMatrix(matrix, placed.x2!, placed.y2!);
  return { ...placed, x1: start.x, y1: start.y, x2: end.x, y2: end.y };
}

/** Whether a matrix does nothing but move, but for rounding errors. */
export function onlyMoves([a, b, c, d]: Readonly<Matrix>, tolerance = 1e-9): boolean {
  return (
    Math.abs(a - 1) < tolerance &&
    Math.abs(b) < tolerance &&
    Math.abs(c) < tolerance &&
    Math.abs(d - 1) < tolerance
  );
}
