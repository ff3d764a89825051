import type { Rect } from '../geometry/types';
import { contextMatrix, devicePixelRect } from './device-rect';
import { offscreenLayerPool } from './offscreen-layers';

/**
 * Draws artwork on an empty bitmap with the context's transform, then draws the bitmap onto the context.
 * `bounds` are the bounds of the artwork in document points.
 */
export function drawApart(
  context: CanvasRenderingContext2D,
  bounds: Rect | null,
  draw: (layer: CanvasRenderingContext2D) => void,
): void {
  const rect = bounds && devicePixelRect(context, bounds, 0);
  if (!rect) return;
  const [a, b, c, d, e, f] = contextMatrix(context);
  const layer = offscreenLayerPool.acquire(rect.w, rect.h);
  try {
    layer.context.setTransform(a, b, c, d, e - rect.x, f - rect.y);
    draw(layer.context);
    context.save();
    context.resetTransform();
    context.drawImage(layer.canvas, rect.x, rect.y);
    context.restore();
  } finally {
    offscreenLayerPool.release(layer);
  }
}
