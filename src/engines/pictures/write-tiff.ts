import { joinBytes } from '../../base/bytes';
import { deflateBytes } from '../../base/compression';
import { lzwEncode } from '../../base/lzw';
import type { RasterImage } from '../../base/raster-image';
import { timeSlices } from '../../base/time-slices';
import { pixelConverter } from '../paint/color';
import { COLOR_MODEL, TAG } from './tiff-directory';

export interface TiffOptions {
  /** Default is `rgb`. */
  mode?: 'rgb' | 'cmyk' | 'gray';
  /** Keeps the opacity, except in `cmyk`. Otherwise, the picture is blended with white. */
  alpha?: boolean;
  /** Default is `lzw`. */
  compression?: 'lzw' | 'deflate' | 'none';
  /** `II`, the default, writes the lowest byte of a number first; `MM` writes the highest. */
  byteOrder?: 'II' | 'MM';
  /** Default is 72. */
  ppi?: number;
  /** The inks of each pixel in `cmyk`. By default, the colors of the picture are converted. */
  inks?: Uint8Array;
  /** The color profile of the values. */
  profile?: Uint8Array | null;
}

/** The maximum size of a strip before compression, in bytes. */
const STRIP = 65_536;
const COLOR_SAMPLES = { gray: 1, rgb: 3, cmyk: 4 };
const COMPRESSIONS = { none: 1, lzw: 5, deflate: 8 };

/** Encodes a picture as a TIFF file with 8 bits per channel, without blocking the page. */
export async function writeTiff(
  image: RasterImage,
  options: TiffOptions = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const { mode = 'rgb', compression = 'lzw', byteOrder = 'II', ppi = 72 } = options;
  const { width, height } = image;
  const hasAlpha = !!options.alpha && mode !== 'cmyk';
  const samples = COLOR_SAMPLES[mode] + (hasAlpha ? 1 : 0);
  const rowsPerStrip = Math.max(1, Math.min(height, Math.floor(STRIP / (width * samples))));
  const parts: Uint8Array[] = [];
  let length = 8;
  /** Adds bytes and returns their position, which is always even. */
  const append = (bytes: Uint8Array): number => {
    const at = length;
    parts.push(bytes);
    if (bytes.length % 2) parts.push(new Uint8Array(1));
    length += bytes.length + (bytes.length % 2);
    return at;
  };

  const offsets: number[] = [];
  const byteCounts: number[] = [];
  const pause = timeSlices();
  for (let top = 0; top < height; top += rowsPerStrip) {
    await pause();
    const part = [4 * width * top, 4 * width * Math.min(height, top + rowsPerStrip)] as const;
    const inks = mode === 'cmyk' && options.inks?.slice(...part);
    const plain = inks || stripOf(image.data.subarray(...part), mode, hasAlpha);
    const strip =
      compression === 'lzw'
        ? lzwEncode(plain)
        : compression === 'deflate'
          ? await deflateBytes(plain)
          : plain;
    offsets.push(append(strip));
    byteCounts.push(strip.length);
  }

  const entries: Entry[] = [
    [TAG.subfileType, 'long', [0]],
    [TAG.width, 'long', [width]],
    [TAG.height, 'long', [height]],
    [TAG.bits, 'short', new Array(samples).fill(8)],
    [TAG.compression, 'short', [COMPRESSIONS[compression]]],
    [TAG.colors, 'short', [COLOR_MODEL[mode]]],
    [TAG.stripOffsets, 'long', offsets],
    [TAG.samples, 'short', [samples]],
    [TAG.rowsPerStrip, 'long', [rowsPerStrip]],
    [TAG.stripByteCounts, 'long', byteCounts],
    [TAG.xResolution, 'rational', [ppi]],
    [TAG.yResolution, 'rational', [ppi]],
    [TAG.planes, 'short', [1]],
    [TAG.resolutionUnit, 'short', [2]],
    [TAG.software, 'text', [...new TextEncoder().encode('Tessary\0')]],
    ...(hasAlpha ? [[TAG.extraSamples, 'short', [2]] satisfies Entry] : []),
    ...(options.profile ? [[TAG.profile, 'bytes', options.profile] satisfies Entry] : []),
  ];
  const isLittle = byteOrder === 'II';
  const directory = directoryOf(entries, isLittle, append);
  const header = new DataView(new ArrayBuffer(8));
  header.setUint16(0, isLittle ? 0x4949 : 0x4d4d);
  header.setUint16(2, 42, isLittle);
  header.setUint32(4, length, isLittle);
  return joinBytes([new Uint8Array(header.buffer), ...parts, directory]);
}

/** Returns the table of all entries. Values of more than four bytes are appended to the file before it. */
function directoryOf(
  entries: readonly Entry[],
  isLittle: boolean,
  append: (bytes: Uint8Array) => number,
): Uint8Array {
  const directory = new DataView(new ArrayBuffer(2 + 12 * entries.length + 4));
  directory.setUint16(0, entries.length, isLittle);
  for (const [i, [tag, type, values]] of entries.entries()) {
    const at = 2 + 12 * i;
    directory.setUint16(at, tag, isLittle);
    directory.setUint16(at + 2, TYPES[type], isLittle);
    directory.setUint32(at + 4, values.length, isLittle);
    const bytes = valueBytes(type, values, isLittle);
    if (bytes.length > 4) directory.setUint32(at + 8, append(bytes), isLittle);
    else new Uint8Array(directory.buffer).set(bytes, at + 8);
  }
  return new Uint8Array(directory.buffer);
}

type Entry = [tag: number, type: keyof typeof TYPES, values: ArrayLike<number>];

const TYPES = { bytes: 7, text: 2, short: 3, long: 4, rational: 5 };

function valueBytes(type: Entry[1], given: ArrayLike<number>, isLittle: boolean): Uint8Array {
  const values = Array.from(given);
  if (type === 'text' || type === 'bytes') return Uint8Array.from(values);
  const size = type === 'short' ? 2 : type === 'long' ? 4 : 8;
  const view = new DataView(new ArrayBuffer(size * values.length));
  for (const [i, value] of values.entries()) {
    if (type === 'short') view.setUint16(2 * i, value, isLittle);
    else if (type === 'long') view.setUint32(4 * i, value, isLittle);
    else {
      view.setUint32(8 * i, Math.round(value * 1000), isLittle);
      view.setUint32(8 * i + 4, 1000, isLittle);
    }
  }
  return new Uint8Array(view.buffer);
}

/** Returns the values of some rows, pixel by pixel. */
function stripOf(
  pixels: Uint8ClampedArray,
  mode: keyof typeof COLOR_SAMPLES,
  hasAlpha: boolean,
): Uint8Array<ArrayBuffer> {
  const samples = COLOR_SAMPLES[mode] + (hasAlpha ? 1 : 0);
  const strip = new Uint8Array((pixels.length / 4) * samples);
  const { toCmyk } = pixelConverter();
  for (let from = 0, to = 0; from < pixels.length; from += 4, to += samples) {
    const opacity = hasAlpha ? 1 : pixels[from + 3] / 255;
    const onWhite = (channel: number) => Math.round(opacity * pixels[from + channel] + 255 * (1 - opacity));
    const [r, g, b] = [onWhite(0), onWhite(1), onWhite(2)];
    if (mode === 'gray') strip[to] = Math.round(0.299 * r + 0.587 * g + 0.114 * b);
    else if (mode === 'rgb') {
      strip[to] = r;
      strip[to + 1] = g;
      strip[to + 2] = b;
    } else {
      const { c, m, y, k } = toCmyk({ r, g, b });
      strip[to] = Math.round((c / 100) * 255);
      strip[to + 1] = Math.round((m / 100) * 255);
      strip[to + 2] = Math.round((y / 100) * 255);
      strip[to + 3] = Math.round((k / 100) * 255);
    }
    if (hasAlpha) strip[to + samples - 1] = pixels[from + 3];
  }
  return strip;
}
