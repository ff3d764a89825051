import { joinBytes } from '../base/bytes';
import { resolutionChunk } from '../base/encode-png';

/** Where the first chunk of every PNG file, its header, ends. */
const HEADER_END = 33;
/** How JPEG files begin as browsers write them: with a header that has the resolution behind its name and version. */
const JPEG_START = [0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0];
const JPEG_UNIT = 13;

/** A PNG or JPEG file that says how many of its pixels make an inch. Bytes of another kind are answered as they are. */
export function withResolution(file: Uint8Array<ArrayBuffer>, ppi: number): Uint8Array<ArrayBuffer> {
  if (JPEG_START.every((byte, i) => file[i] === byte)) {
    const marked = file.slice();
    const whole = Math.min(65_535, Math.round(ppi));
    marked.set([1, whole >> 8, whole & 255, whole >> 8, whole & 255], JPEG_UNIT);
    return marked;
  }
  if (file.length < HEADER_END || file[12] !== 0x49 || file[13] !== 0x48) return file;
  return joinBytes([file.subarray(0, HEADER_END), resolutionChunk(ppi), file.subarray(HEADER_END)]);
}
