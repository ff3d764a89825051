import { bigEndian, crc32, joinBytes } from './bytes';
import { deflateBytes, storedZlib } from './compression';
import type { IndexedImage, PaletteColor, RasterImage } from './raster-image';

/** Returns an uncompressed PNG file of RGBA pixels, for platforms without an encoder. */
export function encodePng(pixels: ArrayLike<number>, width: number, height: number): Uint8Array<ArrayBuffer> {
  const line = 4 * width;
  const rows = new Uint8Array((line + 1) * height);
  // Each row starts with its filter type; 0 means none.
  for (let row = 0; row < height; row++)
    for (let k = 0; k < line; k++) rows[row * (line + 1) + 1 + k] = pixels[row * line + k];
  return pngFile(width, height, RGBA, [pngChunk('IDAT', storedZlib(rows))]);
}

/**
 * Returns a compressed PNG file that keeps the resolution. Leaves out the alpha channel if all pixels are
 * opaque.
 */
export async function rgbaToPng(image: RasterImage): Promise<Uint8Array<ArrayBuffer>> {
  const { width, height, data, ppi } = image;
  const isOpaque = isOpaqueRgba(image);
  const channels = isOpaque ? 3 : 4;
  const rows = new Uint8Array((channels * width + 1) * height);
  let to = 0;
  for (let row = 0, from = 0; row < height; row++) {
    // Filter 1: each byte is the difference to the same byte of the previous pixel.
    rows[to++] = 1;
    for (let x = 0; x < width; x++, from += 4)
      for (let k = from; k < from + channels; k++) rows[to++] = x ? data[k] - data[k - 4] : data[k];
  }
  return pngFile(width, height, isOpaque ? RGB : RGBA, [
    ...(ppi ? [resolutionChunk(ppi)] : []),
    pngChunk('IDAT', await deflateBytes(rows)),
  ]);
}

export function isOpaqueRgba({ data }: Pick<RasterImage, 'data'>): boolean {
  for (let i = 3; i < data.length; i += 4) if (data[i] < 255) return false;
  return true;
}

/** Returns the PNG chunk with the resolution in pixels per inch. */
export function resolutionChunk(ppi: number): Uint8Array {
  const perMetre = bigEndian(Math.round(ppi / 0.0254));
  return pngChunk('pHYs', joinBytes([perMetre, perMetre, Uint8Array.of(1)]));
}

/** End of the header, the first chunk of a PNG file. */
const HEADER_END = 33;
/** Chunks that a color profile replaces. */
const COLOR_CHUNKS = new Set(['sRGB', 'gAMA', 'cHRM', 'iCCP']);

export async function withColorProfile(
  png: Uint8Array<ArrayBuffer>,
  profile: Uint8Array,
): Promise<Uint8Array<ArrayBuffer>> {
  const view = new DataView(png.buffer, png.byteOffset, png.byteLength);
  const kept: Uint8Array[] = [];
  for (let at = HEADER_END; at + 12 <= png.length; ) {
    const end = at + 12 + view.getUint32(at);
    if (!COLOR_CHUNKS.has(String.fromCharCode(...png.subarray(at + 4, at + 8))))
      kept.push(png.subarray(at, end));
    at = end;
  }
  const name = Uint8Array.from('Profile\0\0', letter => letter.charCodeAt(0));
  const chunk = pngChunk('iCCP', joinBytes([name, await deflateBytes(profile)]));
  return joinBytes([png.subarray(0, HEADER_END), chunk, ...kept]);
}

/** Color types of PNG files. */
const RGB = 2;
const INDEXED = 3;
const RGBA = 6;

/** Returns a PNG file whose pixels are palette indexes. */
export async function encodePng8(
  width: number,
  height: number,
  { palette, indices, transparent }: IndexedImage,
): Promise<Uint8Array<ArrayBuffer>> {
  const rows = new Uint8Array((width + 1) * height);
  for (let row = 0; row < height; row++)
    rows.set(indices.subarray(row * width, (row + 1) * width), row * (width + 1) + 1);
  return pngFile(width, height, INDEXED, [
    pngChunk('PLTE', Uint8Array.from(palette.flat())),
    ...(transparent < 0 ? [] : [pngChunk('tRNS', new Uint8Array(transparent + 1).fill(255, 0, transparent))]),
    pngChunk('IDAT', await deflateBytes(rows)),
  ]);
}

/** An image with palette indexes packed into bits, as in formats for scans and screens. */
export interface PackedImage {
  width: number;
  height: number;
  /**
   * Bits per pixel: 1, 2, 4 or 8. The first pixel is in the highest bits of a byte. Each row starts with a
   * new byte.
   */
  bits: number;
  data: Uint8Array;
  palette: readonly PaletteColor[];
  /** The opacity of each palette entry, 0 to 255; absent if all are opaque. */
  alpha?: readonly number[];
}

/** Returns a PNG file of packed pixels, without unpacking them in memory. */
export async function packedPng({
  width,
  height,
  bits,
  data,
  palette,
  alpha,
}: PackedImage): Promise<Uint8Array<ArrayBuffer>> {
  const line = Math.ceil((width * bits) / 8);
  const rows = new Uint8Array((line + 1) * height);
  for (let row = 0; row < height; row++)
    rows.set(data.subarray(row * line, (row + 1) * line), row * (line + 1) + 1);
  const chunks = [
    pngChunk('PLTE', Uint8Array.from(palette.flat())),
    ...(alpha ? [pngChunk('tRNS', Uint8Array.from(alpha))] : []),
    pngChunk('IDAT', await deflateBytes(rows)),
  ];
  return pngFile(width, height, INDEXED, chunks, bits);
}

function pngFile(
  width: number,
  height: number,
  colorType: number,
  chunks: readonly Uint8Array[],
  bits = 8,
): Uint8Array<ArrayBuffer> {
  const format = Uint8Array.of(bits, colorType, 0, 0, 0);
  return joinBytes([
    Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10),
    pngChunk('IHDR', joinBytes([bigEndian(width), bigEndian(height), format])),
    ...chunks,
    pngChunk('IEND', new Uint8Array()),
  ]);
}

function pngChunk(type: string, data: Uint8Array): Uint8Array {
  const body = joinBytes([Uint8Array.from(type, letter => letter.charCodeAt(0)), data]);
  return joinBytes([bigEndian(data.length), body, bigEndian(crc32(body))]);
}
