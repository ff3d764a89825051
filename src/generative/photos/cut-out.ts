import type { RasterImage } from '../../base/raster-image';
import { stretchedPaint } from './expand/extend-pixels';

/** Converts the mask to opacities from 0 to 255. With `smooth`, blurs the edge by one pixel on each side. */
export function matteFromMask(mask: Uint8Array, width: number, height: number, smooth = true): Uint8Array {
  const matte = mask.map(kept => 255 * kept);
  if (!smooth) return matte;
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i++) {
      let [sum, count] = [0, 0];
      for (let row = Math.max(0, y - 1); row <= Math.min(height - 1, y + 1); row++)
        for (let column = Math.max(0, x - 1); column <= Math.min(width - 1, x + 1); column++, count++)
          sum += mask[row * width + column];
      if (sum && sum < count) matte[i] = Math.round((255 * sum) / count);
    }
  return matte;
}

/** Copies a picture of any size and makes everything but the subject transparent. Yields after some rows. */
export function* cutOut(
  photo: RasterImage,
  mask: Uint8Array,
  size: { width: number; height: number },
  smooth: boolean,
): Generator<void, RasterImage> {
  const { width, height } = photo;
  const data = photo.data.slice();
  const matte = new Uint8ClampedArray(4 * mask.length);
  for (const [i, kept] of matteFromMask(mask, size.width, size.height, smooth).entries())
    matte[4 * i + 3] = kept;
  const subjectAt = stretchedPaint({ ...size, data: matte }, photo);
  const pixel = new Float32Array(4);
  for (let y = 0, alpha = 3; y < height; y++) {
    if (y % 64 === 63) yield;
    for (let x = 0; x < width; x++, alpha += 4) {
      subjectAt(x, y, pixel);
      data[alpha] *= pixel[3] / 255;
    }
  }
  return { width, height, data };
}
