import type { RasterImage } from '../../../base/raster-image';
import type { Rect } from '../../../core/geometry/types';
import { hexToRgb } from '../../../engines/paint/color';
import type { FontAnswer } from './font-answer';

/** The maximum difference from the letter color, out of 255 in each channel. */
const NEAR = 48;

/** Returns the bounding box of a picture's letters, in pixels, or null if their color doesn't stand out. */
export function findLetters(
  { width, height, data }: RasterImage,
  { color, background }: Pick<FontAnswer, 'color' | 'background'>,
): Rect | null {
  if (!color || !background || color === background) return null;
  const [letter, ground] = [color, background].map(hexToRgb);
  const distance = (at: number, { r, g, b }: typeof letter) =>
    Math.hypot(data[at] - r, data[at + 1] - g, data[at + 2] - b);
  let [left, top, right, bottom] = [width, height, 0, 0];
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const at = 4 * (y * width + x);
      const away = distance(at, letter);
      if (away > NEAR || away > distance(at, ground)) continue;
      left = Math.min(left, x);
      right = Math.max(right, x + 1);
      top = Math.min(top, y);
      bottom = y + 1;
    }
  return right > left ? { x: left, y: top, w: right - left, h: bottom - top } : null;
}
