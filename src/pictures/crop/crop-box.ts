import type { PixelSize } from '../../base/image-bytes';
import { clamp } from '../../base/numbers';
import type { Point, Rect } from '../../core/geometry/types';
import { resizeRectByHandle } from '../../editing/gestures/resize-rect';

/** Named after the sides that they move. */
export const CROP_HANDLES = ['nw', 'se', 'n', 's', 'ne', 'sw', 'e', 'w'] as const;
export type CropHandle = (typeof CROP_HANDLES)[number];

/** Limits a crop box to the image, with a minimum side length of `min`. */
export function clampCropRect({ x, y, w, h }: Rect, { width, height }: PixelSize, min = 1): Rect {
  const size = { w: Math.max(min, Math.min(width, w)), h: Math.max(min, Math.min(height, h)) };
  return {
    x: Math.max(0, Math.min(width - size.w, x)),
    y: Math.max(0, Math.min(height - size.h, y)),
    ...size,
  };
}

/** Tolerance for rounding errors at pixel edges. */
const HAIR = 1e-6;

/** Enlarges a crop box to whole pixels. Returns it in units of the image and in pixels. */
export function snapCropToPixels(
  image: PixelSize,
  pixels: PixelSize,
  rect: Rect,
): { local: Rect; pixels: Rect } {
  const [rx, ry] = [pixels.width / image.width, pixels.height / image.height];
  const span = (from: number, to: number, count: number) => {
    const start = clamp(Math.floor(from + HAIR), 0, count - 1);
    return [start, clamp(Math.ceil(to - HAIR), start + 1, count) - start];
  };
  const [x, w] = span(rect.x * rx, (rect.x + rect.w) * rx, pixels.width);
  const [y, h] = span(rect.y * ry, (rect.y + rect.h) * ry, pixels.height);
  return { local: { x: x / rx, y: y / ry, w: w / rx, h: h / ry }, pixels: { x, y, w, h } };
}

export function cropHandlePoint({ x, y, w, h }: Rect, handle: CropHandle): Point {
  return {
    x: handle.includes('w') ? x : handle.includes('e') ? x + w : x + w / 2,
    y: handle.includes('n') ? y : handle.includes('s') ? y + h : y + h / 2,
  };
}

/** Returns the crop box after dragging a handle to a point. Only corners can keep the proportions. */
export function resizeCropRect(
  start: Rect,
  handle: CropHandle,
  point: Point,
  { keepRatio = false, fromCenter = false } = {},
): Rect {
  const shift = keepRatio && handle.length === 2;
  return resizeRectByHandle(start, handle, point, { shift, alt: fromCenter, min: 0 });
}
