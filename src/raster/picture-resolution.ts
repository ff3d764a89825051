import { joinBytes } from '../base/bytes';
import { resolutionChunk } from '../base/encode-png';

/** The end of the header chunk in PNG files. */
const HEADER_END = 33;
/**
 * The start of JPEG files as browsers write them. The resolution follows the name and version in this header.
 */
const JPEG_START = [0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46, 0x49, 0x46, 0];
const JPEG_UNIT = 13;

/** Adds the resolution to a PNG or JPEG file. Returns other files unchanged. */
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
