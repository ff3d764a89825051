import type { Rect } from '../core/geometry/types';

/**
 * The maximum side length of a single image in pixels. Browsers have no canvas large enough for a whole
 * poster.
 */
const LONGEST_SIDE = 6000;

/** The number of pixels of an A0 sheet at 300 ppi. */
const MOST_PIXELS = 140e6;

/**
 * Limits the scale at which an area is rasterized. Banners are seen from farther away, and at full resolution
 * they would take minutes and produce huge files.
 */
export const affordableScale = ({ w, h }: Pick<Rect, 'w' | 'h'>, scale: number): number =>
  Math.min(scale, Math.sqrt(MOST_PIXELS / (w * h)));

/**
 * Splits an area into parts small enough for single images. They overlap by a pixel to avoid visible seams.
 */
export function picturePieces({ x, y, w, h }: Rect, scale: number, longest = LONGEST_SIDE): Rect[] {
  const parts = (start: number, length: number) => {
    const pixels = Math.ceil(length * scale);
    const step = Math.ceil(pixels / Math.ceil(pixels / longest));
    return Array.from({ length: Math.ceil(pixels / step) }, (_, i) => ({
      start: start + (i * step) / scale,
      length: Math.min(step + 1, pixels - i * step) / scale,
    }));
  };
  const columns = parts(x, w);
  return parts(y, h).flatMap(row =>
    columns.map(column => ({ x: column.start, y: row.start, w: column.length, h: row.length })),
  );
}
