import { intersectRect, unionRect } from '../core/bounds/rects';
import type { Rect } from '../core/geometry/types';

/** The size of the squares in which an image is searched, in pixels. */
const SQUARE = 8;

/** Returns adjacent boxes that contain all visible pixels and little empty space. */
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

/** The size of separately drawn parts in pixels. Artwork that spans several parts is drawn for each. */
const PART = 750;
/** If a larger share of the image is needed, it is drawn as a whole. */
const MOST_NEEDED = 0.7;

/**
 * Returns the parts of a large image that must be drawn if only the given boxes are visible. They overlap by
 * a pixel to avoid visible seams.
 */
export function shownParts(width: number, height: number, boxes: readonly Rect[]): Rect[] {
  const whole = { x: 0, y: 0, w: width, h: height };
  if (Math.max(width, height) < PART) return [whole];
  const parts: Rect[] = [];
  for (let y = 0; y < height; y += PART)
    for (let x = 0; x < width; x += PART) {
      const cell = { x, y, w: Math.min(PART + 1, width - x), h: Math.min(PART + 1, height - y) };
      const part = boxes.reduce<Rect | null>((sum, box) => unionRect(sum, intersectRect(box, cell)), null);
      if (part) parts.push(part);
    }
  const needed = parts.reduce((sum, { w, h }) => sum + w * h, 0);
  return needed < MOST_NEEDED * width * height ? parts : [whole];
}
