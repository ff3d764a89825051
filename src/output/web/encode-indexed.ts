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
  /** What the file looks like. */
  rgba: Uint8ClampedArray<ArrayBuffer>;
  /** Its colours, without the one that stands for clear pixels. */
  palette: readonly PaletteColor[];
}

/** A picture as a file that holds only a few colours. */
export async function encodeIndexed(request: IndexedRequest): Promise<IndexedFile> {
  const { width, height, rgba, options, format, interlace } = request;
  const image = reducePixels(rgba, width, height, options);
  const bytes =
    format === 'gif'
      ? encodeGif(width, height, image, { interlace })
      : await encodePng8(width, height, image);
  const { palette, transparent } = image;
  return {
    bytes,
    rgba: indicesToRgba(image),
    palette: transparent < 0 ? palette : palette.slice(0, transparent),
  };
}
