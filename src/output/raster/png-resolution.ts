import { crc32, joinBytes } from '../../base/bytes';

/** Where the first chunk of every PNG file, its header, ends. */
const HEADER_END = 33;

/** A PNG file that says how many of its pixels make an inch. Bytes of another kind are answered as they are. */
export function withResolution(png: Uint8Array<ArrayBuffer>, ppi: number): Uint8Array<ArrayBuffer> {
  if (png.length < HEADER_END || png[12] !== 0x49 || png[13] !== 0x48) return png;
  const chunk = new Uint8Array(21);
  const view = new DataView(chunk.buffer);
  const perMetre = Math.round(ppi / 0.0254);
  view.setUint32(0, 9);
  chunk.set(new TextEncoder().encode('pHYs'), 4);
  view.setUint32(8, perMetre);
  view.setUint32(12, perMetre);
  chunk[16] = 1;
  view.setUint32(17, crc32(chunk.subarray(4, 17)));
  return joinBytes([png.subarray(0, HEADER_END), chunk, png.subarray(HEADER_END)]);
}
