import type { Rect } from '../../core/geometry/types';

/**
 * The rectangle with whole pixels of the document's grid around it: a picture that lies between them would be blurred by
 * every export.
 */
export function inWholePixels({ x, y, w, h }: Rect, ppi: number): Rect {
  const pixel = 72 / ppi;
  const [left, top] = [x, y].map(value => Math.floor(value / pixel + ROUNDING));
  const [right, bottom] = [x + w, y + h].map(value => Math.ceil(value / pixel - ROUNDING));
  return { x: left * pixel, y: top * pixel, w: (right - left) * pixel, h: (bottom - top) * pixel };
}

/** What reaches into a pixel by less than this doesn't need it. */
const ROUNDING = 1e-6;
