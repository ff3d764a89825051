import type { PixelSize } from '../../base/image-bytes';
import { clamp } from '../../base/numbers';
import type { Point, Rect } from '../../core/geometry/types';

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

/** Returns the crop box after dragging a handle to a point. */
export function resizeCropRect(
  start: Rect,
  handle: CropHandle,
  { x, y }: Point,
  { keepRatio = false, fromCenter = false } = {},
): Rect {
  const [cx, cy] = [start.x + start.w / 2, start.y + start.h / 2];
  const side = (from: number, to: number, center: number, moved: 'from' | 'to' | null, at: number) => {
    if (!moved) return [from, to];
    const other = fromCenter ? 2 * center - at : moved === 'from' ? to : from;
    return moved === 'from' ? [at, other] : [other, at];
  };
  const isWest = handle.includes('w');
  const isNorth = handle.includes('n');
  const [left, right] = side(
    start.x,
    start.x + start.w,
    cx,
    isWest ? 'from' : handle.includes('e') ? 'to' : null,
    x,
  );
  const [top, bottom] = side(
    start.y,
    start.y + start.h,
    cy,
    isNorth ? 'from' : handle.includes('s') ? 'to' : null,
    y,
  );
  const box = {
    x: Math.min(left, right),
    y: Math.min(top, bottom),
    w: Math.abs(right - left),
    h: Math.abs(bottom - top),
  };
  if (!keepRatio || handle.length === 1 || !start.w || !start.h) return box;
  const ratio = start.w / start.h;
  if (box.w > box.h * ratio) box.h = box.w / ratio;
  else box.w = box.h * ratio;
  if (fromCenter) return { ...box, x: cx - box.w / 2, y: cy - box.h / 2 };
  if (isWest) box.x = right - box.w;
  if (isNorth) box.y = bottom - box.h;
  return box;
}
