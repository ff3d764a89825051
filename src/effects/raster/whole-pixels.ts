import type { Rect } from '../../core/geometry/types';

/**
 * Expands a rectangle to whole pixels of the document's grid. Images between pixels would be blurred by every
 * export.
 */
export function inWholePixels({ x, y, w, h }: Rect, ppi: number): Rect {
  const pixel = 72 / ppi;
  const [left, top] = [x, y].map(value => Math.floor(value / pixel + ROUNDING));
  const [right, bottom] = [x + w, y + h].map(value => Math.ceil(value / pixel - ROUNDING));
  return { x: left * pixel, y: top * pixel, w: (right - left) * pixel, h: (bottom - top) * pixel };
}

/** Tolerance for rounding errors. */
const ROUNDING = 1e-6;
