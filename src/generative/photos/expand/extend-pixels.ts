import type { RasterImage } from '../../../base/raster-image';
import type { Sides } from '../../../core/document/node';

/** Mirrors an index at the ends of a row, without repeating the last pixel. */
export function mirrorIndex(i: number, count: number): number {
  if (count <= 1) return 0;
  const period = 2 * (count - 1);
  const at = ((i % period) + period) % period;
  return at < count ? at : period - at;
}

/** Adds margins to a picture and fills them with its reflection. */
export function mirrorExtend(pixels: RasterImage, { left, right, top, bottom }: Sides): RasterImage {
  const width = pixels.width + left + right;
  const height = pixels.height + top + bottom;
  const data = new Uint8ClampedArray(4 * width * height);
  const source = new Uint32Array(pixels.data.buffer, pixels.data.byteOffset, pixels.width * pixels.height);
  const target = new Uint32Array(data.buffer);
  const columns = Int32Array.from({ length: width }, (_, x) => mirrorIndex(x - left, pixels.width));
  for (let y = 0, i = 0; y < height; y++) {
    const row = mirrorIndex(y - top, pixels.height) * pixels.width;
    for (let x = 0; x < width; x++) target[i++] = source[row + columns[x]];
  }
  return { width, height, data };
}

/** Writes the four channels of a pixel of the extended picture. */
export type MarginPainter = (x: number, y: number, into: Float32Array) => void;

/**
 * Paints the margins of an extended picture, and keeps the reflection near the old edges, where it continues
 * seamlessly. Works row by row to save memory.
 */
export function blendMargins(
  extended: RasterImage,
  { left, right, top, bottom }: Sides,
  paint: MarginPainter,
  rows: readonly [from: number, to: number] = [0, extended.height],
): void {
  const { width, height, data } = extended;
  const [old, oldHeight] = [width - left - right, height - top - bottom];
  const band = Math.max(2, Math.round(0.02 * Math.min(old, oldHeight)));
  const color = new Float32Array(4);
  for (let y = rows[0]; y < rows[1]; y++) {
    const dy = Math.max(0, top - y, y - top - oldHeight + 1);
    for (let x = 0; x < width; x++) {
      const away = Math.max(dy, left - x, x - left - old + 1);
      if (away <= 0) {
        x = left + old - 1;
        continue;
      }
      const share = Math.min(1, away / band);
      paint(x, y, color);
      const i = 4 * (y * width + x);
      for (let c = 0; c < 4; c++) data[i + c] += (color[c] - data[i + c]) * share;
    }
  }
}

/** Returns a painter that stretches another picture over the extended one, with bilinear interpolation. */
export function stretchedPaint(
  { width, height, data }: RasterImage,
  extended: { width: number; height: number },
): MarginPainter {
  return (x, y, into) => {
    const px = Math.min(width - 1, Math.max(0, ((x + 0.5) * width) / extended.width - 0.5));
    const py = Math.min(height - 1, Math.max(0, ((y + 0.5) * height) / extended.height - 0.5));
    const [column, row] = [Math.floor(px), Math.floor(py)];
    const [across, down] = [px - column, py - row];
    const at = 4 * (row * width + column);
    const next = column + 1 < width ? 4 : 0;
    const below = row + 1 < height ? 4 * width : 0;
    for (let c = 0; c < 4; c++) {
      const upper = data[at + c] * (1 - across) + data[at + next + c] * across;
      const lower = data[at + below + c] * (1 - across) + data[at + below + next + c] * across;
      into[c] = upper * (1 - down) + lower * down;
    }
  };
}
