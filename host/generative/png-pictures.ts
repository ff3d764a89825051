import { inflateSync } from 'node:zlib';
import { joinBytes } from '../../src/base/bytes';
import { rgbaToPng } from '../../src/base/encode-png';
import { imageSize, sniffMime } from '../../src/base/image-bytes';
import type { RasterImage } from '../../src/base/raster-image';
import { resizePixels } from '../../src/base/resize-pixels';
import { undoPngRows } from '../../src/engines/pdf/objects/predictors';

/** Far more than the page ever sends. */
const MOST_PIXELS = 2 ** 24;

/** Values per pixel for each PNG color type. */
const CHANNELS: Record<number, number> = { 0: 1, 2: 3, 4: 2, 6: 4 };

/** Reads a PNG file as browsers write them: eight bits per value, not interlaced. Returns null for others. */
export function readPng(file: Uint8Array): RasterImage | null {
  const size = sniffMime(file) === 'image/png' && imageSize(file);
  const channels = CHANNELS[file[25]];
  if (!size || !channels || file[24] !== 8 || file[28] !== 0) return null;
  const { width, height } = size;
  if (!width || !height || width * height > MOST_PIXELS) return null;
  const line = width * channels;
  const length = (line + 1) * height;
  try {
    const packed = inflateSync(joinBytes(chunks(file, 'IDAT')), { maxOutputLength: length });
    if (packed.length !== length) return null;
    return { width, height, data: asRgba(undoPngRows(packed, line, channels), channels) };
  } catch {
    return null;
  }
}

/**
 * Converts a mask of the page, white where to paint and black elsewhere, to the form that services expect:
 * transparent where to paint.
 */
export function transparentWhereWhite({ width, height, data }: RasterImage): RasterImage {
  const mask = new Uint8ClampedArray(data.length);
  for (let at = 0; at < data.length; at += 4) mask[at + 3] = data[at] < 128 ? 255 : 0;
  return { width, height, data: mask };
}

/** Scales a picture and returns it as a PNG file. */
export function pngOfSize(
  picture: RasterImage,
  width: number,
  height: number,
): Promise<Uint8Array<ArrayBuffer>> {
  return rgbaToPng(resizePixels(picture, width, height));
}

function chunks(file: Uint8Array, type: string): Uint8Array[] {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  const found: Uint8Array[] = [];
  for (let at = 8; at + 12 <= file.length; ) {
    const length = view.getUint32(at);
    if (String.fromCharCode(...file.subarray(at + 4, at + 8)) === type)
      found.push(file.subarray(at + 8, at + 8 + length));
    at += 12 + length;
  }
  return found;
}

function asRgba(values: Uint8Array, channels: number): Uint8ClampedArray<ArrayBuffer> {
  const count = values.length / channels;
  const data = new Uint8ClampedArray(4 * count);
  const hasAlpha = channels === 2 || channels === 4;
  const isGray = channels < 3;
  for (let pixel = 0; pixel < count; pixel++) {
    const from = pixel * channels;
    for (let k = 0; k < 3; k++) data[4 * pixel + k] = values[from + (isGray ? 0 : k)];
    data[4 * pixel + 3] = hasAlpha ? values[from + channels - 1] : 255;
  }
  return data;
}
