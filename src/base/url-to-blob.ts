import { base64ToBytes } from './bytes';
import { dataUrlToBytes } from './image-bytes';
import { timeSlices } from './time-slices';

/** A multiple of four, so that each piece can be decoded separately. */
const PIECE = 2 ** 18;

/**
 * Returns the file behind a URL of this page. Decodes `data:` URLs in pieces that keep the page responsive,
 * since browsers take minutes to fetch those of photos.
 */
export async function urlToBlob(url: string): Promise<Blob> {
  if (!url.startsWith('data:')) return (await fetch(url)).blob();
  const head = /^data:([^;,]*);base64,/i.exec(url.slice(0, 200));
  const parts: Uint8Array<ArrayBuffer>[] = [];
  const pause = timeSlices();
  for (let at = head?.[0].length ?? url.length; at < url.length; at += PIECE) {
    const text = url.slice(at, at + PIECE);
    if (/[^\w+/=]/.test(text)) return whole(url);
    parts.push(base64ToBytes(text));
    await pause();
  }
  return head ? new Blob(parts, { type: head[1] }) : whole(url);
}

/** Decodes URLs that aren't plain base64. */
function whole(url: string): Blob {
  const file = dataUrlToBytes(url);
  if (!file) throw new Error('A data address is damaged');
  return new Blob([file.bytes], { type: file.mime });
}
