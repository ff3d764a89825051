import type { RasterImage } from './raster-image';

/** Resizes an image by bilinear interpolation. */
export function resizePixels(pixels: RasterImage, width: number, height: number): RasterImage {
  if (pixels.width === width && pixels.height === height) return pixels;
  const { data: source } = pixels;
  const data = new Uint8ClampedArray(width * height * 4);
  const columns = Array.from({ length: width }, (_, x) => between(x, width, pixels.width));
  for (let y = 0, at = 0; y < height; y++) {
    const [top, bottom, down] = between(y, height, pixels.height);
    for (const [left, right, across] of columns)
      for (let c = 0; c < 4; c++) {
        const value = (x: number, row: number) => source[4 * (row * pixels.width + x) + c];
        const upper = value(left, top) * (1 - across) + value(right, top) * across;
        const lower = value(left, bottom) * (1 - across) + value(right, bottom) * across;
        data[at++] = upper * (1 - down) + lower * down;
      }
  }
  return { width, height, data };
}

/** Returns the two old pixels on both sides of a new pixel's center, and the weight of the second. */
function between(index: number, count: number, old: number): [number, number, number] {
  const place = Math.min(old - 1, Math.max(0, ((index + 0.5) * old) / count - 0.5));
  const first = Math.floor(place);
  return [first, Math.min(old - 1, first + 1), place - first];
}
