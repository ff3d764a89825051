import { base64ToBytes } from '../../base/bytes';
import { imageSize } from '../../base/image-bytes';
import type { RasterImage } from '../../base/raster-image';
import { GenerativeError } from './failures';

/** The longest side of generated pictures after loading. */
export const PICTURE_MAX_SIDE = 1024;

/** Larger pictures are rejected, since decoding them could exhaust the memory. */
const MOST_PIXELS = 2 ** 27;

/** Loads the picture of an answer, which may be an image element, an object or a URL. */
export async function downloadPicture(answer: unknown): Promise<RasterImage> {
  const url = addressOf(answer);
  if (!url) throw new GenerativeError('No picture came back. Try again.');
  const blob = dataFile(url) ?? (await download(url));
  if (!blob.size) throw new GenerativeError('The answer was not a picture.');
  if (typeof createImageBitmap !== 'function' || typeof OffscreenCanvas !== 'function')
    throw new GenerativeError('Pictures cannot be read in this browser.');
  const size = imageSize(new Uint8Array(await blob.slice(0, 2 ** 16).arrayBuffer()));
  if (size && size.width * size.height > MOST_PIXELS)
    throw new GenerativeError('The generated picture is too large.');
  const bitmap = await createImageBitmap(blob).catch(() => {
    throw new GenerativeError('The answer was not a picture.');
  });
  try {
    const scale = Math.min(1, PICTURE_MAX_SIDE / Math.max(bitmap.width, bitmap.height));
    const width = Math.max(1, Math.round(bitmap.width * scale));
    const height = Math.max(1, Math.round(bitmap.height * scale));
    const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
    context.imageSmoothingQuality = 'high';
    context.drawImage(bitmap, 0, 0, width, height);
    return { width, height, data: context.getImageData(0, 0, width, height).data };
  } finally {
    bitmap.close();
  }
}

function addressOf(answer: unknown): string {
  if (typeof answer === 'string') return answer;
  const { currentSrc, src, url } = (answer ?? {}) as Record<string, unknown>;
  const attribute = answer instanceof Element ? answer.getAttribute('src') : null;
  return String([currentSrc, src, attribute, url].find(each => typeof each === 'string' && each) ?? '');
}

/** Decodes a data URL. Returns null for other URLs, and for data that the browser must decode. */
function dataFile(url: string): Blob | null {
  const head = /^data:([^;,]*)(;base64)?,/i.exec(url.slice(0, 200));
  if (!head) return null;
  const payload = url.slice(head[0].length);
  try {
    const bytes = head[2]
      ? base64ToBytes(payload.replace(/\s+/g, ''))
      : new TextEncoder().encode(decodeURIComponent(payload));
    return new Blob([bytes], { type: head[1] || 'application/octet-stream' });
  } catch {
    throw new GenerativeError('The answer was not a picture.');
  }
}

async function download(url: string): Promise<Blob> {
  const response = await fetch(url, { mode: 'cors', credentials: 'omit' }).catch(() => null);
  if (!response?.ok) throw new GenerativeError('The generated picture could not be downloaded.');
  return response.blob();
}
