import { base64ToBytes, bytesToBase64, joinBytes } from './bytes';

/** Image formats that browsers show and that can be recognized by their first bytes. */
export type PictureMime = 'image/png' | 'image/jpeg' | 'image/gif' | 'image/webp';

export interface PixelSize {
  width: number;
  height: number;
}

export interface JpegInfo extends PixelSize {
  /** Number of color channels: 1 for gray, 3 for most images, 4 for CMYK. */
  components: number;
  progressive: boolean;
  /**
   * EXIF orientation, 1 to 8: how the stored image must be rotated and mirrored; 1 means not at all. Browsers
   * apply it automatically, readers of other files that contain a JPEG don't.
   */
  orientation: number;
  /** Index of the byte with the orientation; 0 if there is none. */
  orientationAt: number;
}

/** Returns the format of an image by its first bytes, or null for anything that browsers don't show. */
export function sniffMime(bytes: Uint8Array | null | undefined): PictureMime | null {
  if (!bytes || bytes.length < 12) return null;
  if (hasText(bytes, 0, '\x89PNG')) return 'image/png';
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return 'image/jpeg';
  if (hasText(bytes, 0, 'GIF')) return 'image/gif';
  if (hasText(bytes, 0, 'RIFF') && hasText(bytes, 8, 'WEBP')) return 'image/webp';
  return null;
}

/**
 * Returns the size in pixels from the header of a PNG, GIF, JPEG or WebP, as browsers show the image. Photos
 * taken in portrait format may be stored rotated. Null for damaged headers and other files.
 */
export function imageSize(bytes: Uint8Array): PixelSize | null {
  const mime = sniffMime(bytes);
  if (mime === 'image/jpeg') {
    const info = jpegInfo(bytes);
    if (!info) return null;
    const { width, height, orientation } = info;
    return orientation > 4 ? { width: height, height: width } : { width, height };
  }
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  try {
    if (mime === 'image/png') return { width: view.getUint32(16), height: view.getUint32(20) };
    if (mime === 'image/gif') return { width: view.getUint16(6, true), height: view.getUint16(8, true) };
    return mime === 'image/webp' ? webpSize(view) : null;
  } catch {
    // The header is incomplete.
    return null;
  }
}

function webpSize(view: DataView): PixelSize | null {
  const chunk = String.fromCharCode(...Array.from({ length: 4 }, (_, k) => view.getUint8(12 + k)));
  const smaller = (at: number) => view.getUint16(at, true) & 0x3fff;
  const larger = (at: number) => 1 + view.getUint16(at, true) + view.getUint8(at + 2) * 65536;
  if (chunk === 'VP8 ') return { width: smaller(26), height: smaller(28) };
  if (chunk === 'VP8X') return { width: larger(24), height: larger(27) };
  if (chunk !== 'VP8L') return null;
  const bits = view.getUint32(21, true);
  return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 };
}

/**
 * Returns the data from the headers of a JPEG, with its size as stored. Null for other files and those
 * without an image.
 */
export function jpegInfo(bytes: Uint8Array): JpegInfo | null {
  if (bytes[0] !== 0xff || bytes[1] !== 0xd8) return null;
  const word = (at: number) => bytes[at] * 256 + bytes[at + 1];
  let at = 2;
  let orientationAt = 0;
  while (at + 9 < bytes.length) {
    const marker = bytes[at + 1];
    if (bytes[at] !== 0xff || marker === 0xff) at++;
    else if (marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) at += 2;
    else if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker))
      return {
        width: word(at + 7),
        height: word(at + 5),
        components: bytes[at + 9],
        progressive: marker === 0xc2,
        orientation: orientationAt ? bytes[orientationAt] : 1,
        orientationAt,
      };
    else {
      const end = at + 2 + word(at + 2);
      if (marker === 0xe1 && hasText(bytes, at + 4, EXIF)) {
        const place = exifOrientation(bytes.subarray(at + 10, end));
        orientationAt = place && at + 10 + place;
      }
      at = end;
    }
  }
  return null;
}

/** Returns the color profile embedded in a JPEG, which can be split into several parts. */
export function jpegProfile(bytes: Uint8Array): Uint8Array<ArrayBuffer> | null {
  const parts: Uint8Array[] = [];
  for (let at = 2; bytes[at] === 0xff && bytes[at + 1] !== 0xda; ) {
    const end = at + 2 + bytes[at + 2] * 256 + bytes[at + 3];
    if (bytes[at + 1] === 0xe2 && hasText(bytes, at + 4, 'ICC_PROFILE\0'))
      parts[bytes[at + 16] - 1] = bytes.subarray(at + 18, end);
    at = end;
  }
  return parts.length ? joinBytes(parts.filter(Boolean)) : null;
}

const EXIF = 'Exif\0\0';

/** Returns the EXIF data of a JPEG, which has the structure of a TIFF file, or null if there is none. */
export function exifNotes(bytes: Uint8Array): Uint8Array | null {
  for (let at = 2; bytes[at] === 0xff && bytes[at + 1] !== 0xda; ) {
    const end = at + 2 + bytes[at + 2] * 256 + bytes[at + 3];
    if (bytes[at + 1] === 0xe1 && hasText(bytes, at + 4, EXIF)) return bytes.subarray(at + 10, end);
    at = end;
  }
  return null;
}

/** Returns the index of the orientation in EXIF data; 0 if there is none. */
export function exifOrientation(notes: Uint8Array): number {
  const found = exifEntry(notes, 0x112);
  if (!found) return 0;
  const { view, entry, isLittle } = found;
  const orientation = view.getUint16(entry + 8, isLittle);
  return orientation >= 1 && orientation <= 8 ? entry + (isLittle ? 8 : 9) : 0;
}

/** Returns an integer or fraction from EXIF data; 0 if there is none. */
export function exifValue(notes: Uint8Array, tag: number): number {
  const found = exifEntry(notes, tag);
  if (!found) return 0;
  const { view, entry, isLittle } = found;
  if (view.getUint16(entry + 2, isLittle) === 3) return view.getUint16(entry + 8, isLittle);
  const at = view.getUint32(entry + 8, isLittle);
  if (at + 8 > view.byteLength) return 0;
  return view.getUint32(at, isLittle) / (view.getUint32(at + 4, isLittle) || 1);
}

/** Finds an entry in the first directory of EXIF data. Null if it is missing or cut off. */
function exifEntry(
  notes: Uint8Array,
  tag: number,
): { view: DataView; entry: number; isLittle: boolean } | null {
  const view = new DataView(notes.buffer, notes.byteOffset, notes.byteLength);
  try {
    const isLittle = view.getUint8(0) === 0x49;
    const start = view.getUint32(4, isLittle);
    for (let entry = start + 2, left = view.getUint16(start, isLittle); left > 0; left--, entry += 12)
      if (view.getUint16(entry, isLittle) === tag && entry + 12 <= view.byteLength)
        return { view, entry, isLittle };
  } catch {
    // The data is incomplete.
  }
  return null;
}

/** Returns the size that an SVG text specifies, in its own units, or null if there is none. */
export function svgImageSize(text: string): PixelSize | null {
  const tag = /<svg(?:\s(?:"[^"]*"|'[^']*'|[^>"'])*)?>/i.exec(text)?.[0] ?? '';
  const values = new Map(
    [...tag.matchAll(/([\w:-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g)].map(([, name, double, single]) => [
      name,
      double ?? single,
    ]),
  );
  const sides = ['width', 'height'].map(name => values.get(name) ?? '');
  const [width, height] = sides.map(Number.parseFloat);
  if (Number.isFinite(width + height) && !sides.some(side => side.includes('%'))) return { width, height };
  const box = (values.get('viewBox') ?? '')
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  return box.length === 4 && box.every(Number.isFinite) ? { width: box[2], height: box[3] } : null;
}

/** Decodes a `data:` URL. Null for other and invalid URLs. */
export function dataUrlToBytes(url: string): { mime: string; bytes: Uint8Array<ArrayBuffer> } | null {
  const comma = url.indexOf(',');
  const head = /^data:([^;,]*)((?:;[^;,]*)*)$/i.exec(url.slice(0, Math.max(0, comma)));
  if (!head) return null;
  const mime = head[1].trim().toLowerCase() || 'text/plain';
  const payload = url.slice(comma + 1);
  try {
    if (!/;\s*base64\s*$/i.test(head[2]))
      return { mime, bytes: new TextEncoder().encode(decodeURIComponent(payload)) };
    return { mime, bytes: base64ToBytes(payload.includes('%') ? decodeURIComponent(payload) : payload) };
  } catch {
    return null;
  }
}

export function bytesToDataUrl(bytes: Uint8Array, mime: string): string {
  return `data:${mime};base64,${bytesToBase64(bytes)}`;
}

export function blobToDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(blob);
  });
}

function hasText(bytes: Uint8Array, at: number, text: string): boolean {
  for (let k = 0; k < text.length; k++) if (bytes[at + k] !== text.charCodeAt(k)) return false;
  return true;
}
