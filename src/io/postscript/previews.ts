/*
 * Looks for a preview in up to three places: the TIFF section, the metafile section and the
 * comments of the program. The first image found wins. Errors while reading the TIFF or the
 * metafile count as no preview, so the search goes on.
 */
import type { RasterImage } from '../../base/raster-image';
import { loadCodecEngine } from '../../engines/codecs/codec-engine';
import { byteText } from '../../engines/pdf/objects/lexer';
import { asciiHexDecode } from '../../engines/pdf/objects/stream-filters';
import { decodeDib } from '../../engines/pictures/read-bmp';
import { readTiff } from '../../engines/pictures/read-tiff';
import { isFaxCoded } from '../../engines/pictures/signatures';
import type { EpsSections } from './eps-file';

/** How many bytes are searched for a preview in comments. */
const SEARCHED = 2 ** 22;
const MOST_PIXELS = 50_000_000;

/** Returns the preview of a file; null if it has none that can be read. */
export async function readPreview({ ps, wmf, tiff }: EpsSections): Promise<RasterImage | null> {
  const picture = tiff && (await tiffPreview(tiff).catch(() => null));
  return picture ?? wmfPreviewDib(wmf) ?? readEpsiPreview(ps);
}

async function tiffPreview(tiff: Uint8Array): Promise<RasterImage> {
  if (isFaxCoded(tiff)) await loadCodecEngine();
  return readTiff(tiff);
}

function orNull<T>(read: () => T | null): T | null {
  try {
    return read();
  } catch {
    return null;
  }
}

/** Reads the grayscale preview in the comments of a program. */
export function readEpsiPreview(ps: Uint8Array): RasterImage | null {
  const text = byteText(ps, 0, Math.min(ps.length, SEARCHED));
  // The fourth number has to be present but isn't used.
  const begin = /%%BeginPreview:\s*(\d+)\s+(\d+)\s+(\d+)\s+\d+/.exec(text);
  const end = begin ? text.indexOf('%%EndPreview', begin.index) : -1;
  if (!begin || end < 0) return null;
  const [width, height, depth] = begin.slice(1).map(Number);
  // Checked before the buffer is allocated, which takes four bytes per pixel. A zero width or
  // height is refused too.
  if (!(width && height && width * height <= MOST_PIXELS && [1, 2, 4, 8].includes(depth))) return null;
  const start = begin.index + begin[0].length;
  const samples = asciiHexDecode(ps.subarray(start, end));
  // Each row starts at a new byte: 10 pixels of 1 bit take 2 bytes.
  const rowBytes = Math.ceil((width * depth) / 8);
  const full = 2 ** depth - 1;
  // Filling with 255 also makes all pixels opaque, so the loop writes only three of four bytes.
  const data = new Uint8ClampedArray(4 * width * height).fill(255);
  for (let y = 0, to = 0; y < height; y++)
    for (let x = 0; x < width; x++, to += 4) {
      const bit = x * depth;
      const byte = samples[y * rowBytes + (bit >> 3)] ?? 0;
      // With a depth of 2, pixel 5 starts at bit 10: it is in byte 1 of the row, shifted right by
      // 4.
      const value = (byte >> (8 - depth - (bit & 7))) & full;
      // 0 is white and the highest value black, so missing samples turn white.
      data.fill(Math.round(255 * (1 - value / full)), to, to + 3);
    }
  return { width, height, data };
}

/** The metafile records that contain a bitmap, with the offset of the bitmap. */
const BITMAP_RECORDS: Readonly<Record<number, number>> = { 3907: 22, 2881: 20, 2368: 16 };
const MOST_RECORDS = 100_000;
const PLACEABLE = 0x9ac6cdd7;

/** Returns the first bitmap of a Windows metafile. */
function wmfPreviewDib(wmf: Uint8Array | null): RasterImage | null {
  if (!wmf) return null;
  const view = new DataView(wmf.buffer, wmf.byteOffset, wmf.byteLength);
  // Reads beyond the end of the view throw, which ends the search with null.
  return orNull(() => {
    let at = view.getUint32(0, true) === PLACEABLE ? 22 : 0;
    at += 2 * view.getUint16(at + 2, true);
    for (let i = 0; i < MOST_RECORDS && at + 6 <= wmf.length; i++) {
      const size = 2 * view.getUint32(at, true);
      const kind = view.getUint16(at + 4, true);
      // A record has at least 6 bytes for its size and kind. Without this check, a size of 0 would
      // keep `at` in place.
      if (size < 6 || !kind) return null;
      // For other kinds, `start` lands behind the record, so the next line skips them.
      const start = at + 6 + (BITMAP_RECORDS[kind] ?? size);
      // Has its own `orNull`, so that a bitmap that can't be decoded doesn't stop the search.
      const found = start < at + size && orNull(() => decodeDib(wmf.subarray(start, at + size)));
      if (found) return found;
      at += size;
    }
    return null;
  });
}
