import type { Rect } from '../core/geometry/types';

/** The side of the squares by which a picture is looked through, in pixels. */
const SQUARE = 8;

/** Boxes in pixels, side by side, that hold all that a picture shows, and little of what it leaves free. */
export function shownBoxes({ width, height, data }: Pick<ImageData, 'width' | 'height' | 'data'>): Rect[] {
  const boxes: Rect[] = [];
  let above: Rect[] = [];
  for (let y = 0; y < height; y += SQUARE) {
    const h = Math.min(SQUARE, height - y);
    const isShown = (x: number): boolean => {
      const right = Math.min(x + SQUARE, width);
      for (let row = y; row < y + h; row++)
        for (let i = row * width + x; i < row * width + right; i++) if (data[4 * i + 3]) return true;
      return false;
    };
    const row: Rect[] = [];
    for (let x = 0; x < width; x += SQUARE) {
      if (!isShown(x)) continue;
      const w = Math.min(SQUARE, width - x);
      const last = row.at(-1);
      if (last && last.x + last.w === x) last.w += w;
      else row.push({ x, y, w, h });
    }
    above = row.map(box => {
      const same = above.find(({ x, w }) => x === box.x && w === box.w);
      if (same) same.h += h;
      else boxes.push(box);
      return same ?? box;
    });
  }
  return boxes;
}
