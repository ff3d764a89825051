import { transformRectBounds } from '../bounds/rects';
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
  const covered = transformRectBounds(rect, contextMatrix(context));
  const bitmap = parts.get(context) ?? wholeBitmap(context);
  const around = Math.ceil(margin);
  const x = Math.max(bitmap.x - around, Math.floor(covered.x) - 2);
  const y = Math.max(bitmap.y - around, Math.floor(covered.y) - 2);
  const w = Math.min(bitmap.x + bitmap.w + around, Math.ceil(covered.x + covered.w) + 2) - x;
  const h = Math.min(bitmap.y + bitmap.h + around, Math.ceil(covered.y + covered.h) + 2) - y;
  return w > 0 && h > 0 ? { x, y, w, h } : null;
}

function wholeBitmap({ canvas }: CanvasRenderingContext2D): DeviceRect {
  return { x: 0, y: 0, w: canvas.width, h: canvas.height };
}
