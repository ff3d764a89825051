import type { Matrix, Rect } from '../geometry/types';
import type { DeviceRect } from './draw-hooks';

/** The transform that a context draws with. */
export function contextMatrix(context: CanvasRenderingContext2D): Matrix {
  const { a, b, c, d, e, f } = context.getTransform();
  return [a, b, c, d, e, f];
}

/**
 * The whole pixels that a document rectangle covers under the context's transform, limited to the bitmap and
 * `margin` pixels around it; null when nothing is left.
 */
export function devicePixelRect(
  context: CanvasRenderingContext2D,
  rect: Rect,
  margin = 96,
): DeviceRect | null {
  const { a, b, c, d, e, f } = context.getTransform();
  const { width = 4096, height = 4096 } = context.canvas ?? {};
  const left = a * rect.x + c * rect.y + e;
  const top = b * rect.x + d * rect.y + f;
  const x0 = left + Math.min(0, a * rect.w) + Math.min(0, c * rect.h);
  const x1 = left + Math.max(0, a * rect.w) + Math.max(0, c * rect.h);
  const y0 = top + Math.min(0, b * rect.w) + Math.min(0, d * rect.h);
  const y1 = top + Math.max(0, b * rect.w) + Math.max(0, d * rect.h);
  const x = Math.max(-margin, Math.floor(x0) - 2);
  const y = Math.max(-margin, Math.floor(y0) - 2);
  const w = Math.min(width + margin, Math.ceil(x1) + 2) - x;
  const h = Math.min(height + margin, Math.ceil(y1) + 2) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}
