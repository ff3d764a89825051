import type { Rect } from '../core/geometry/types';

/** The longest side of one picture, in pixels: browsers have no canvas for a whole poster. */
const LONGEST_SIDE = 6000;

/** As many pixels as a sheet of A0 has at 300 ppi. */
const MOST_PIXELS = 140e6;

/**
 * The scale at which an area becomes pictures, at most the given one. Walls and banners are seen from further away than
 * sheets, and would take minutes and files that nobody can send.
 */
export const affordableScale = ({ w, h }: Pick<Rect, 'w' | 'h'>, scale: number): number =>
  Math.min(scale, Math.sqrt(MOST_PIXELS / (w * h)));

/** Parts of an area that are small enough to be drawn as pictures. They overlap by a pixel, so that no seam is seen. */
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
