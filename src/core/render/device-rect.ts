import type { Matrix, Rect } from '../geometry/types';
import type { DeviceRect } from './draw-hooks';

export function contextMatrix(context: CanvasRenderingContext2D): Matrix {
  const { a, b, c, d, e, f } = context.getTransform();
  return [a, b, c, d, e, f];
}

/** The parts of bitmaps that are being drawn, if not all of them. */
const parts = new WeakMap<CanvasRenderingContext2D, DeviceRect>();

/** Restricts drawing to a part of a bitmap. Offscreen layers needed for it are no larger than that part. */
export function drawPart(context: CanvasRenderingContext2D, part: DeviceRect, draw: () => void): void {
  context.save();
  parts.set(context, part);
  try {
    context.resetTransform();
    context.beginPath();
    context.rect(part.x, part.y, part.w, part.h);
    context.clip();
    draw();
  } finally {
    parts.delete(context);
    context.restore();
  }
}

/**
 * Returns the whole device pixels that a document rectangle covers, limited to the bitmap and `margin` pixels
 * around it, or null if nothing is left.
 */
export function devicePixelRect(
  context: CanvasRenderingContext2D,
  rect: Rect,
  margin: number,
): DeviceRect | null {
  const { a, b, c, d, e, f } = context.getTransform();
  const around = Math.ceil(margin);
  const { x: west, y: north, w: width, h: height } = parts.get(context) ?? wholeBitmap(context);
  const left = a * rect.x + c * rect.y + e;
  const top = b * rect.x + d * rect.y + f;
  const x0 = left + Math.min(0, a * rect.w) + Math.min(0, c * rect.h);
  const x1 = left + Math.max(0, a * rect.w) + Math.max(0, c * rect.h);
  const y0 = top + Math.min(0, b * rect.w) + Math.min(0, d * rect.h);
  const y1 = top + Math.max(0, b * rect.w) + Math.max(0, d * rect.h);
  const x = Math.max(west - around, Math.floor(x0) - 2);
  const y = Math.max(north - around, Math.floor(y0) - 2);
  const w = Math.min(west + width + around, Math.ceil(x1) + 2) - x;
  const h = Math.min(north + height + around, Math.ceil(y1) + 2) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}

function wholeBitmap({ canvas }: CanvasRenderingContext2D): DeviceRect {
  return { x: 0, y: 0, w: canvas.width, h: canvas.height };
}
