import { blobToDataUrl, dataUrlToBytes, jpegInfo, type PictureMime, sniffMime } from '../base/image-bytes';

/*
 * Images with a removed background are stored as WebP. Many programs can't read WebP and show nothing
 * instead.
 */

const WEBP = /data:image\/webp;base64,[\w+/=]+/g;
const QUALITY = 0.92;

/**
 * Returns the format for files that other programs read. Lossy WebP without transparency becomes JPEG, any
 * other WebP becomes PNG.
 */
export function commonMime(bytes: Uint8Array): PictureMime | null {
  const mime = sniffMime(bytes);
  if (mime !== 'image/webp') return mime;
  const chunk = String.fromCharCode(...bytes.subarray(12, 16));
  const isPhoto = chunk === 'VP8 ' || (chunk === 'VP8X' && !(bytes[20] & HAS_ALPHA));
  return isPhoto ? 'image/jpeg' : 'image/png';
}

const HAS_ALPHA = 0x10;

/**
 * Converts an image's data URL to a common format and applies the EXIF orientation to its pixels. Returns an
 * image that can't be decoded unchanged.
 */
export async function inCommonFormat(data: string): Promise<string> {
  const bytes = dataUrlToBytes(data)?.bytes;
  const type = bytes && commonMime(bytes);
  const isTurned = type === 'image/jpeg' && (jpegInfo(bytes!)?.orientation ?? 1) > 1;
  if (!type || (type === sniffMime(bytes) && !isTurned)) return data;
  const bitmap = await createImageBitmap(new Blob([bytes])).catch(() => null);
  if (!bitmap) return data;
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0);
  bitmap.close();
  return blobToDataUrl(await canvas.convertToBlob({ type, quality: QUALITY }));
}

/** Returns the text of an SVG file with all WebP images converted to common formats. */
export async function withCommonPictures(svg: string, signal?: AbortSignal): Promise<string> {
  const written = new Map<string, string>();
  for (const [data] of svg.matchAll(WEBP)) {
    signal?.throwIfAborted();
    if (!written.has(data)) written.set(data, await inCommonFormat(data));
  }
  return written.size ? svg.replace(WEBP, data => written.get(data)!) : svg;
}
