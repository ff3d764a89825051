/*
 * Reduces RGBA pixels to palette indices once, writes those indices as a GIF or PNG-8 file, and
 * expands the same indices back to RGBA, so callers can show the file's pixels without decoding
 * it.
 */
import { encodePng8 } from '../../base/encode-png';
import type { PaletteColor } from '../../base/raster-image';
import { encodeGif } from './encode-gif';
import { indicesToRgba, type ReductionOptions, reducePixels } from './reduce-colors';

export interface IndexedRequest {
  width: number;
  height: number;
  rgba: Uint8ClampedArray<ArrayBuffer>;
  options: ReductionOptions;
  format: 'png8' | 'gif';
  interlace: boolean;
}

export interface IndexedFile {
  bytes: Uint8Array<ArrayBuffer>;
  /** The decoded pixels of the file. */
  rgba: Uint8ClampedArray<ArrayBuffer>;
  /** The colors without the transparent entry. */
  palette: readonly PaletteColor[];
}

/** Encodes an image as a file with a limited palette. */
export async function encodeIndexed(request: IndexedRequest): Promise<IndexedFile> {
  const { width, height, rgba, options, format, interlace } = request;
  const image = reducePixels(rgba, width, height, options);
  // Only the GIF encoder receives `interlace`.
  const bytes =
    format === 'gif'
      ? encodeGif(width, height, image, { interlace })
      : await encodePng8(width, height, image);
  // A negative index means no transparent entry. Otherwise the palette ends before that entry: 255
  // leaves entries 0 to 254.
  const { palette, transparent } = image;
  return {
    bytes,
    rgba: indicesToRgba(image),
    palette: transparent < 0 ? palette : palette.slice(0, transparent),
  };
}
