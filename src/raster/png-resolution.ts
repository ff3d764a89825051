import { joinBytes } from '../base/bytes';
import { resolutionChunk } from '../base/encode-png';

/** Where the first chunk of every PNG file, its header, ends. */
const HEADER_END = 33;

/** A PNG file that says how many of its pixels make an inch. Bytes of another kind are answered as they are. */
export function withResolution(png: Uint8Array<ArrayBuffer>, ppi: number): Uint8Array<ArrayBuffer> {
  if (png.length < HEADER_END || png[12] !== 0x49 || png[13] !== 0x48) return png;
  return joinBytes([png.subarray(0, HEADER_END), resolutionChunk(ppi), png.subarray(HEADER_END)]);
}
