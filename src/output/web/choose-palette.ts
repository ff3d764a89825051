import type { PaletteColor } from '../../base/raster-image';
import { medianCut } from './median-cut';

/** How colors are chosen for images with a limited palette. */
export type ReductionMethod = 'adaptive' | 'perceptual' | 'web' | 'grayscale' | 'bw';

/** The red, green and blue levels of the web-safe palette. */
const WEB_SAFE_LEVELS = [0, 51, 102, 153, 204, 255];
const WEB_SAFE = WEB_SAFE_LEVELS.flatMap(r =>
  WEB_SAFE_LEVELS.flatMap(g => WEB_SAFE_LEVELS.map((b): PaletteColor => [r, g, b])),
);

/** The relative visibility of differences in red, green and blue. */
const SEEN: PaletteColor = [1.15, 1.5, 0.6];
const EQUAL: PaletteColor = [1, 1, 1];

/**
 * Pixels without partial opacity: `rgb` has three bytes for each pixel, and `clear` is 1 for transparent
 * ones.
 */
export interface FlatPixels {
  rgb: Uint8Array;
  clear: Uint8Array;
}

/** Returns a palette with at most the given number of colors. */
export function choosePalette(
  pixels: FlatPixels,
  { colors = 256, method = 'adaptive' }: { colors?: number; method?: ReductionMethod } = {},
): PaletteColor[] {
  const count = Math.min(256, Math.max(2, Math.round(colors)));
  switch (method) {
    case 'bw':
      return [
        [0, 0, 0],
        [255, 255, 255],
      ];
    case 'grayscale':
      return Array.from({ length: count }, (_, k) => {
        const gray = Math.round((k * 255) / (count - 1));
        return [gray, gray, gray];
      });
    case 'web':
      return count >= WEB_SAFE.length ? [...WEB_SAFE] : webSafeColors(pixels).slice(0, count);
    default:
      return exactPalette(pixels, count) ?? medianCut(pixels, count, method === 'perceptual' ? SEEN : EQUAL);
  }
}

/** Returns all colors of an image in order of appearance, or null if there are more than `limit`. */
function exactPalette({ rgb, clear }: FlatPixels, limit: number): PaletteColor[] | null {
  const known = new Set<number>();
  let last = -1;
  for (let i = 0, at = 0; i < clear.length; i++, at += 3) {
    if (clear[i]) continue;
    const color = (rgb[at] << 16) | (rgb[at + 1] << 8) | rgb[at + 2];
    if (color === last) continue;
    last = color;
    if (!known.has(color) && known.add(color).size > limit) return null;
  }
  return [...known].map(color => [color >> 16, (color >> 8) & 255, color & 255]);
}

/** Returns the web-safe colors closest to those of an image, most frequent first. */
function webSafeColors({ rgb, clear }: FlatPixels): PaletteColor[] {
  const counts = new Map<number, number>();
  const level = (value: number) => Math.round(value / 51);
  for (let i = 0, at = 0; i < clear.length; i++, at += 3) {
    if (clear[i]) continue;
    const color = 36 * level(rgb[at]) + 6 * level(rgb[at + 1]) + level(rgb[at + 2]);
    counts.set(color, (counts.get(color) ?? 0) + 1);
  }
  return [...counts].sort(([, a], [, b]) => b - a).map(([color]) => WEB_SAFE[color]);
}
