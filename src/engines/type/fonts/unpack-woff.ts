import { decompress } from '../../../base/compression';

/** Signature of a `wOFF` file, and the sizes of headers and table entries in both formats. */
const WOFF = 0x774f4646;
const WOFF_HEADER = 44;
const WOFF_ENTRY = 20;

const HEADER = 12;
const ENTRY = 16;

/** Unpacks a WOFF file to a normal font file. Returns other files unchanged. */
export async function unpackWoff(file: ArrayBuffer): Promise<ArrayBuffer> {
  const view = new DataView(file);
  if (file.byteLength < WOFF_HEADER || view.getUint32(0) !== WOFF) return file;
  const count = view.getUint16(12);
  const tables = await Promise.all(
    Array.from({ length: count }, async (_, i) => {
      const field = (k: number) => view.getUint32(WOFF_HEADER + WOFF_ENTRY * i + 4 * k);
      const [tag, offset, packedLength, length, checksum] = [0, 1, 2, 3, 4].map(field);
      const packed = new Uint8Array(file, offset, packedLength);
      const bytes = packedLength < length ? await decompress(packed, 'deflate', length) : packed;
      return { tag, checksum, bytes };
    }),
  );
  const padded = (length: number) => Math.ceil(length / 4) * 4;
  const size = tables.reduce((sum, { bytes }) => sum + padded(bytes.length), HEADER + ENTRY * count);
  const font = new Uint8Array(size);
  const out = new DataView(font.buffer);
  out.setUint32(0, view.getUint32(4));
  out.setUint16(4, count);
  let at = HEADER + ENTRY * count;
  tables.forEach(({ tag, checksum, bytes }, i) => {
    [tag, checksum, at, bytes.length].forEach((value, k) => {
      out.setUint32(HEADER + ENTRY * i + 4 * k, value);
    });
    font.set(bytes, at);
    at += padded(bytes.length);
  });
  return font.buffer;
}
