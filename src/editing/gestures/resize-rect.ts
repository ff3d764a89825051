import type { Point, Rect } from '../../core/geometry/types';
import type { HandleName } from '../../core/render/bounding-box';

export interface ResizeOptions {
  /** Keeps the proportions. */
  shift?: boolean;
  /** Resizes about the center instead of the opposite side. */
  alt?: boolean;
  /** The minimum side length. */
  min?: number;
}

/**
 * Returns the rectangle after one of its handles was dragged. It is flipped if the handle passes the opposite
 * side.
 */
export function resizeRectByHandle(
  start: Rect,
  handle: HandleName,
  { x, y }: Point,
  { shift = false, alt = false, min = 1 }: ResizeOptions = {},
): Rect {
  const across = resizedSide(start.x, start.w, sideOf(handle, 'w', 'e'), x, alt, min);
  const down = resizedSide(start.y, start.h, sideOf(handle, 'n', 's'), y, alt, min);
  const rect = { x: across.from, y: down.from, w: across.size, h: down.size };
  return shift && start.w > 0 && start.h > 0 ? inProportion(start, rect, handle, alt) : rect;
}

/** Returns the side that a handle moves: −1 for the first, 1 for the second, 0 for neither. */
const sideOf = (handle: HandleName, first: string, second: string) =>
  handle.includes(first) ? -1 : handle.includes(second) ? 1 : 0;

function resizedSide(
  from: number,
  size: number,
  side: number,
  to: number,
  alt: boolean,
  min: number,
): { from: number; size: number } {
  if (!side) return { from, size: Math.max(min, size) };
  const middle = from + size / 2;
  const opposite = alt ? 2 * middle - to : side < 0 ? from + size : from;
  return { from: Math.min(to, opposite), size: Math.max(min, Math.abs(to - opposite)) };
}

function inProportion(start: Rect, rect: Rect, handle: HandleName, alt: boolean): Rect {
  const ratio = start.w / start.h;
  const followsWidth = handle.length === 1 ? handle === 'e' || handle === 'w' : rect.w / rect.h > ratio;
  const w = followsWidth ? rect.w : rect.h * ratio;
  const h = followsWidth ? rect.w / ratio : rect.h;
  const held = (from: number, size: number, now: number, side: number) => {
    if (alt || !side) return from + (size - now) / 2;
    return side < 0 ? from + size - now : from;
  };
  return {
    x: held(start.x, start.w, w, sideOf(handle, 'w', 'e')),
    y: held(start.y, start.h, h, sideOf(handle, 'n', 's')),
    w,
    h,
  };
}
