import { commonRect, unionRect } from '../core/bounds/rects';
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

/** The side of the parts that are drawn apart, in pixels: what reaches beyond them has to be drawn for each. */
const PART = 750;
/** Little would be saved where so much of a picture is needed. */
const MOST_NEEDED = 0.7;

/**
 * What is needed of a large picture that shows only what lies in some boxes, in pixels. Like pieces, the parts overlap by a
 * pixel, so that no seam is seen.
 */
export function shownParts(width: number, height: number, boxes: readonly Rect[]): Rect[] {
  const whole = { x: 0, y: 0, w: width, h: height };
  if (Math.max(width, height) < PART) return [whole];
  const parts: Rect[] = [];
  for (let y = 0; y < height; y += PART)
    for (let x = 0; x < width; x += PART) {
      const cell = { x, y, w: Math.min(PART + 1, width - x), h: Math.min(PART + 1, height - y) };
      const part = boxes.reduce<Rect | null>((sum, box) => unionRect(sum, commonRect(box, cell)), null);
      if (part) parts.push(part);
    }
  const needed = parts.reduce((sum, { w, h }) => sum + w * h, 0);
  return needed < MOST_NEEDED * width * height ? parts : [whole];
}
