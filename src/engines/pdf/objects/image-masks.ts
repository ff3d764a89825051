import { MOST_PIXELS } from '../../codecs/limits';
import { newSamples, type Samples, unpackSamples } from '../../pictures/samples';
import { decodeImageData } from './image-codecs';
import type { PdfDict, PdfStream } from './values';

/** One byte per pixel. */
export interface GrayImage {
  width: number;
  height: number;
  gray: Uint8Array;
}

/**
 * Returns unsigned samples, pixel by pixel. Samples beyond the data are 0. Data with 8 bits per sample aren't
 * copied.
 */
export function pixelSamples(
  bytes: Uint8Array,
  width: number,
  height: number,
  comps: number,
  bits: number,
): Samples {
  const perRow = width * comps;
  const count = perRow * height;
  if (bits === 8 && bytes.length >= count) return bytes.subarray(0, count);
  const samples = newSamples(count, { bits });
  const rowBytes = Math.ceil((perRow * bits) / 8);
  for (let row = 0; row < height; row++) {
    const line = bytes.subarray(row * rowBytes, (row + 1) * rowBytes);
    unpackSamples(line, { bits }, perRow, samples, row * perRow);
  }
  return samples;
}

/** Returns the samples of a mask, one per pixel, with their maximum value. */
function maskSamples(mask: PdfStream) {
  const [w, h] = ['Width', 'Height'].map(key => Math.max(0, Math.floor(mask.dict.num(key))));
  const data = decodeImageData(mask);
  const { width = w, height = h, comps = 1 } = data;
  if (!width || !height || width * height > MOST_PIXELS) return null;
  const bits = data.bpc || mask.dict.num('BitsPerComponent') || (mask.dict.get('ImageMask') === true ? 1 : 8);
  const all = pixelSamples(data.bytes, width, height, comps, bits);
  const samples = comps === 1 ? all : Uint8Array.from({ length: width * height }, (_, i) => all[i * comps]);
  return { width, height, samples, full: 2 ** bits - 1 };
}

/** Returns the opacity that a soft mask gives to each pixel; null if it can't be read. */
export function decodeSoftMask(mask: PdfStream): GrayImage | null {
  const found = maskSamples(mask);
  if (!found) return null;
  const { width, height, samples, full } = found;
  const [low = 0, high = 1] = mask.dict.numbers('Decode') ?? [];
  if (low === 0 && high === 1 && full === 255) return { width, height, gray: samples as Uint8Array };
  const levels = Uint8ClampedArray.from(
    { length: full + 1 },
    (_, value) => (low + (value / full) * (high - low)) * 255,
  );
  return { width, height, gray: Uint8Array.from(samples, value => levels[value]) };
}

/** Returns the opacity of each pixel for a mask that either shows or hides it. */
export function decodeExplicitMask(mask: PdfStream): GrayImage | null {
  // Without this entry, the mask is a grayscale picture whose light parts show.
  if (mask.dict.get('ImageMask') !== true) return decodeSoftMask(mask);
  const found = maskSamples(mask);
  if (!found) return null;
  const shows = stencilShows(mask.dict);
  const gray = Uint8Array.from(found.samples, sample => (sample > 0 === shows ? 255 : 0));
  return { width: found.width, height: found.height, gray };
}

/** Whether a stencil paints where its samples are 1. */
export function stencilShows(dict: PdfDict): boolean {
  return dict.numbers('Decode')?.[0] === 1;
}

/** Resizes a grid of pixels. Each new pixel copies the nearest one. */
export function resampleNearest<T extends Uint8Array | Uint8ClampedArray>(
  source: T,
  from: { width: number; height: number },
  to: { width: number; height: number },
  channels: number,
): T {
  if (from.width === to.width && from.height === to.height) return source;
  const target = new (source.constructor as new (length: number) => T)(to.width * to.height * channels);
  const place = (i: number, size: number, other: number) =>
    Math.min(other - 1, Math.floor(((i + 0.5) * other) / size));
  const columns = Uint32Array.from({ length: to.width }, (_, x) => place(x, to.width, from.width) * channels);
  for (let y = 0, at = 0; y < to.height; y++) {
    const row = place(y, to.height, from.height) * from.width * channels;
    for (const column of columns) for (let k = 0; k < channels; k++) target[at++] = source[row + column + k];
  }
  return target;
}
