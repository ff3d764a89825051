import type { RasterImage } from '../../base/raster-image';
import type { Matrix } from '../../core/geometry/types';
import { luma709 } from '../../engines/tracing/oklab';

/** The brightness of a photo, from 0 to 1, row by row. */
export interface LightMap {
  width: number;
  height: number;
  light: Float32Array;
}

/** Creates a map of the gamma-encoded brightness of pixels, slightly blurred to remove fine grain. */
export function lightMapOf({
  width,
  height,
  data,
}: Pick<RasterImage, 'width' | 'height'> & { data: Uint8ClampedArray }): LightMap {
  const raw = new Float32Array(width * height);
  for (let i = 0; i < raw.length; i++) raw[i] = luma709(data[4 * i], data[4 * i + 1], data[4 * i + 2]) / 255;
  if (width < 3 || height < 3) return { width, height, light: raw };
  const light = new Float32Array(raw.length);
  for (let y = 0; y < height; y++) {
    const rows = [Math.max(0, y - 1), y, Math.min(height - 1, y + 1)];
    for (let x = 0; x < width; x++) {
      const [left, right] = [Math.max(0, x - 1), Math.min(width - 1, x + 1)];
      let sum = 0;
      for (const row of rows)
        sum += raw[row * width + left] + raw[row * width + x] + raw[row * width + right];
      light[y * width + x] = sum / 9;
    }
  }
  return { width, height, light };
}

/** Returns the interpolated brightness at a position in the map, or NaN outside. */
export function sampleLuminance({ width, height, light }: LightMap, x: number, y: number): number {
  if (!(x >= 0 && x <= width && y >= 0 && y <= height)) return Number.NaN;
  const px = Math.min(width - 1, Math.max(0, x - 0.5));
  const py = Math.min(height - 1, Math.max(0, y - 0.5));
  const [column, row] = [Math.floor(px), Math.floor(py)];
  const [across, down] = [px - column, py - row];
  const at = row * width + column;
  const next = column + 1 < width ? 1 : 0;
  const below = row + 1 < height ? width : 0;
  const upper = light[at] + (light[at + next] - light[at]) * across;
  const lower = light[at + below] + (light[at + below + next] - light[at + below]) * across;
  return upper + (lower - upper) * down;
}

export interface LightingOfPixels {
  map: LightMap;
  /** Maps positions in the image to pixels of the map. */
  toMap: Readonly<Matrix>;
  level: number;
  strength: number;
  /** In pixels. */
  displace: number;
}

/**
 * Applies light to pixels in place. Shadows darken them, and highlights brighten them without clipping. With
 * `displace`, pixels are also shifted in proportion to the difference from the average brightness.
 */
export function applyMockupLighting(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  { map, toMap: [a, b, c, d, e, f], level, strength, displace }: LightingOfPixels,
): void {
  const source = displace > 0 ? data.slice() : data;
  const taken = new Uint8ClampedArray(4);
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      if (!displace && !data[i + 3]) continue;
      const light = sampleLuminance(
        map,
        a * (x + 0.5) + c * (y + 0.5) + e,
        b * (x + 0.5) + d * (y + 0.5) + f,
      );
      if (Number.isNaN(light)) continue;
      if (displace) {
        const shift = (light - level) * displace;
        samplePixel(source, width, height, x + 0.5 + shift, y + 0.5 + shift, taken);
        data.set(taken, i);
        if (!taken[3]) continue;
      }
      const gain = Math.min(3, Math.max(0, 1 + strength * (light / level - 1)));
      if (gain <= 1) {
        data[i] *= gain;
        data[i + 1] *= gain;
        data[i + 2] *= gain;
      } else {
        data[i] = 255 - (255 - data[i]) / gain;
        data[i + 1] = 255 - (255 - data[i + 1]) / gain;
        data[i + 2] = 255 - (255 - data[i + 2]) / gain;
      }
    }
}

/** Returns the interpolated color at a position, with each pixel weighted by its opacity. */
function samplePixel(
  data: Uint8ClampedArray,
  width: number,
  height: number,
  x: number,
  y: number,
  into: Uint8ClampedArray,
): void {
  const [column, row] = [Math.floor(x - 0.5), Math.floor(y - 0.5)];
  const [across, down] = [x - 0.5 - column, y - 0.5 - row];
  let [red, green, blue, sum] = [0, 0, 0, 0];
  for (let k = 0; k < 4; k++) {
    const [px, py] = [column + (k & 1), row + (k >> 1)];
    if (px < 0 || py < 0 || px >= width || py >= height) continue;
    const at = 4 * (py * width + px);
    const weight = (k & 1 ? across : 1 - across) * (k >> 1 ? down : 1 - down) * data[at + 3];
    red += weight * data[at];
    green += weight * data[at + 1];
    blue += weight * data[at + 2];
    sum += weight;
  }
  into[0] = sum && red / sum;
  into[1] = sum && green / sum;
  into[2] = sum && blue / sum;
  into[3] = sum;
}
