import { compressPng } from '../../base/encode-png';
import type { DecodedPicture } from '../importers';
import { readBmp } from './raster/read-bmp';
import { decodePsd } from './raster/read-psd';
import { readTiff } from './raster/read-tiff';
import { isBmp, isPsd, isTiff } from './raster/signatures';

/** Turns a TIFF, PSD or BMP file into a PNG file; null for all others. */
export async function rasterToPng(bytes: Uint8Array): Promise<DecodedPicture | null> {
  const read = isTiff(bytes) ? readTiff : isPsd(bytes) ? decodePsd : isBmp(bytes) ? readBmp : null;
  if (!read) return null;
  const image = read(bytes);
  const { width, height, ppi = 0 } = image;
  return { mime: 'image/png', bytes: await compressPng(image), width, height, ppi };
}
