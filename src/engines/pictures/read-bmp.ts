import type { RasterImage } from '../../base/raster-image';
import { UserError } from '../../base/user-error';
import { ByteReader } from './byte-reader';
import { LARGEST_GROWTH, refuseHollowFile } from './hollow-files';
import { unpackSamples } from './samples';
import { isBmp, MAX_PIXELS } from './signatures';

const MAX_SIDE = 30_000;

/** Reads a Windows bitmap file. */
export function readBmp(bytes: Uint8Array): RasterImage {
  if (!isBmp(bytes)) throw new Error('Not a BMP file');
  return decodeDib(bytes, 14, new ByteReader(bytes, true).u32(10));
}

/**
 * Decodes the picture whose header is at `headerAt`. Without `pixelsAt`, its pixels follow the header and the
 * palette, as in metafiles. Missing pixels are black, or transparent if compressed data skip them.
 */
export function decodeDib(bytes: Uint8Array, headerAt = 0, pixelsAt?: number): RasterImage {
  const reader = new ByteReader(bytes, true);
  const header = readHeader(reader, headerAt);
  const { width, height, compression, bits } = header;
  if (!(width >= 1 && width <= MAX_SIDE && height >= 1 && height <= MAX_SIDE && width * height <= MAX_PIXELS))
    throw new UserError('The bitmap size is not valid.');
  if (compression === 4 || compression === 5)
    throw new UserError('This bitmap holds a compressed picture, which is not supported.');
  const growth = compression === 1 || compression === 2 ? LARGEST_GROWTH.packed : LARGEST_GROWTH.plain;
  refuseHollowFile((width * height * bits) / 8, bytes.length, growth);
  const data = new Uint8ClampedArray(4 * width * height);
  const picture: Picture = { ...header, reader, data, start: pixelsAt || header.end };
  if (compression === 1 || compression === 2) drawRuns(picture);
  else if (bits <= 8) drawIndexed(picture);
  else drawColors(picture);
  return { width, height, data, ppi: header.ppi };
}

interface Header {
  width: number;
  height: number;
  isTopDown: boolean;
  bits: number;
  compression: number;
  ppi: number;
  /**
   * The position of the palette. Each color has blue, green and red, and starts `paletteStep` bytes after the
   * last.
   */
  paletteAt: number;
  paletteStep: number;
  /** The bits of a pixel for red, green, blue and opacity. Absent for the default ones. */
  masks?: readonly number[];
  /** Where the pixels start if nothing else is stated. */
  end: number;
}

interface Picture extends Header {
  reader: ByteReader;
  data: Uint8ClampedArray<ArrayBuffer>;
  start: number;
}

function readHeader(reader: ByteReader, at: number): Header {
  const size = reader.u32(at);
  const isOld = size === 12;
  const signedHeight = isOld ? reader.i16(at + 6) : reader.i32(at + 8);
  const bits = reader.u16(at + (isOld ? 10 : 14));
  const compression = isOld ? 0 : reader.u32(at + 16);
  const hasMasks = compression === 3 || compression === 6;
  const hasAlpha = compression === 6 || size >= 56;
  const masks = [40, 44, 48, 52].map((mask, k) => (k < 3 || hasAlpha ? reader.u32(at + mask) : 0));
  const paletteAt = at + size + (size === 40 && hasMasks ? (compression === 6 ? 16 : 12) : 0);
  const paletteStep = isOld ? 3 : 4;
  const colors = bits > 8 ? 0 : (!isOld && reader.u32(at + 32)) || 2 ** bits;
  return {
    width: isOld ? reader.u16(at + 4) : reader.i32(at + 4),
    height: Math.abs(signedHeight),
    isTopDown: signedHeight < 0,
    bits,
    compression,
    paletteAt,
    paletteStep,
    ppi: isOld ? 0 : Math.max(0, reader.i32(at + 24)) * 0.0254,
    masks: hasMasks ? masks : undefined,
    end: paletteAt + colors * paletteStep,
  };
}

/** Returns where the first byte of a stored row goes. */
const rowStart = ({ width, height, isTopDown }: Picture, row: number): number =>
  4 * width * (isTopDown ? row : height - 1 - row);

function paint(picture: Picture, to: number, index: number): void {
  const { reader, data, paletteAt, paletteStep, end } = picture;
  const at = paletteAt + index * paletteStep;
  if (at < end) {
    data[to] = reader.u8(at + 2);
    data[to + 1] = reader.u8(at + 1);
    data[to + 2] = reader.u8(at);
  }
  data[to + 3] = 255;
}

/**
 * Draws compressed data, which consist of runs with one or two colors, and codes that move without drawing.
 */
function drawRuns(picture: Picture): void {
  const { reader, width, height, start, compression } = picture;
  const isWide = compression === 1;
  let x = 0;
  let row = 0;
  /**
   * Draws pixels from the bytes at `at`, which have one or two colors each. If `step` is 0, the same byte is
   * repeated.
   */
  const run = (count: number, at: number, step: number) => {
    for (let i = 0; i < count; i++, x++) {
      if (x >= width) continue;
      const byte = reader.u8(at + step * (isWide ? i : i >> 1));
      paint(picture, rowStart(picture, row) + 4 * x, isWide ? byte : i & 1 ? byte & 15 : byte >> 4);
    }
  };
  for (let at = start; at + 1 < reader.bytes.length && row < height; ) {
    const count = reader.u8(at);
    const value = reader.u8(at + 1);
    at += 2;
    if (count) run(count, at - 1, 0);
    else if (value === 0) {
      x = 0;
      row++;
    } else if (value === 1) return;
    else if (value === 2) {
      x += reader.u8(at);
      row += reader.u8(at + 1);
      at += 2;
    } else {
      run(value, at, 1);
      const used = isWide ? value : (value + 1) >> 1;
      at += used + (used & 1);
    }
  }
}

const rowBytes = ({ width, bits }: Header): number => Math.ceil((width * bits) / 32) * 4;

function drawIndexed(picture: Picture): void {
  const { reader, width, height, bits, start } = picture;
  if (![1, 2, 4, 8].includes(bits)) return;
  const indices = new Uint8Array(width);
  for (let row = 0; row < height; row++) {
    const from = start + row * rowBytes(picture);
    indices.fill(0);
    unpackSamples(reader.bytes.subarray(from, from + rowBytes(picture)), { bits }, width, indices);
    for (let x = 0, to = rowStart(picture, row); x < width; x++, to += 4) paint(picture, to, indices[x]);
  }
}

function drawColors(picture: Picture): void {
  const { reader, data, width, height, bits, start } = picture;
  const masks = picture.masks ?? (bits === 16 ? [0x7c00, 0x03e0, 0x001f, 0] : undefined);
  const channels = masks?.map(channelReader);
  let isSeen = false;
  for (let row = 0; row < height; row++) {
    let at = start + row * rowBytes(picture);
    for (let x = 0, to = rowStart(picture, row); x < width; x++, to += 4, at += bits >> 3) {
      if (bits === 24 || (bits === 32 && !channels)) {
        data[to] = reader.u8(at + 2);
        data[to + 1] = reader.u8(at + 1);
        data[to + 2] = reader.u8(at);
        data[to + 3] = bits === 24 ? 255 : reader.u8(at + 3);
        isSeen ||= data[to + 3] > 0;
      } else if (channels && (bits === 16 || bits === 32)) {
        const pixel = bits === 16 ? reader.u16(at) : reader.u32(at);
        for (let k = 0; k < 3; k++) data[to + k] = channels[k](pixel);
        data[to + 3] = masks![3] ? channels[3](pixel) : 255;
        isSeen = true;
      }
    }
  }
  // Most programs write 0 to the fourth byte of an opaque picture.
  if (!isSeen && bits === 32) for (let i = 3; i < data.length; i += 4) data[i] = 255;
}

/** Returns a function that extracts the bits of a mask from a pixel, as a value from 0 to 255. */
function channelReader(mask: number): (pixel: number) => number {
  if (!mask) return () => 0;
  let shift = 0;
  while (!((mask >>> shift) & 1)) shift++;
  let count = 1;
  while (shift + count < 32 && (mask >>> (shift + count)) & 1) count++;
  const full = 2 ** count - 1;
  return pixel => ((((pixel >>> shift) & full) >>> 0) * 255) / full;
}
