import { isOpaqueRgba, rgbaToPng, withColorProfile } from '../../base/encode-png';
import type { RasterImage } from '../../base/raster-image';
import { loadCodecEngine } from '../../engines/codecs/codec-engine';
import { readBmp } from '../../engines/pictures/read-bmp';
import { decodePsd } from '../../engines/pictures/read-psd';
import { readTiff } from '../../engines/pictures/read-tiff';
import { isBmp, isFaxCoded, isPsd, isTiff } from '../../engines/pictures/signatures';
import { withResolution } from '../../raster/picture-resolution';
import type { DecodedPicture } from '../importers';

/** Converts a TIFF, PSD or BMP file to PNG; null for other files. Calls `decoded` half way. */
export async function rasterToPNG(bytes: Uint8Array, decoded?: () => void): Promise<DecodedPicture | null> {
  const read = isTiff(bytes) ? readTiff : isPsd(bytes) ? decodePsd : isBmp(bytes) ? readBmp : null;
  if (!read) return null;
  if (isFaxCoded(bytes)) await loadCodecEngine();
  const image = read(bytes);
  decoded?.();
  const { width, height, ppi = 0, profile, isFirst } = image;
  const written = (await browsersPng(image)) ?? {
    bytes: await rgbaToPng(image),
    bitmap: await bitmapOf(image),
  };
  const picture = { mime: 'image/png', width, height, ppi, isFirst, ...written } as const;
  if (!profile) return picture;
  written.bitmap?.close();
  const tagged = await withColorProfile(written.bytes, profile);
  // Decode the written file again, since only that has the right color profile.
  const bitmap = await createImageBitmap(new Blob([tagged])).catch(() => undefined);
  return { ...picture, bytes: tagged, bitmap };
}

/**
 * Encodes a large PNG with the browser, which is several times faster. Returns null for images with
 * transparency, whose colors the canvas would change, and for those that are too large for it.
 */
async function browsersPng(image: RasterImage): Promise<Pick<DecodedPicture, 'bytes' | 'bitmap'> | null> {
  if (typeof OffscreenCanvas === 'undefined' || !isOpaqueRgba(image)) return null;
  const { width, height, data, ppi } = image;
  try {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true })!;
    context.putImageData(new ImageData(data, width, height), 0, 0);
    const png = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/png' })).arrayBuffer());
    return { bytes: ppi ? withResolution(png, ppi) : png, bitmap: canvas.transferToImageBitmap() };
  } catch {
    return null;
  }
}

/** Returns undefined if there is too little memory for another copy of the pixels. */
async function bitmapOf({ width, height, data }: RasterImage): Promise<ImageBitmap | undefined> {
  try {
    return await createImageBitmap(new ImageData(data, width, height));
  } catch {
    return undefined;
  }
}
