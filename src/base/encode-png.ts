import { crc32, joinBytes } from './bytes';

/** The most bytes that one uncompressed block can hold. */
const BLOCK = 65535;

/** A PNG file of plain RGBA bytes, uncompressed: for where the platform has no encoder. */
export function encodePng(pixels: ArrayLike<number>, width: number, height: number): Uint8Array<ArrayBuffer> {
  const line = 4 * width;
  const rows = new Uint8Array((line + 1) * height);
  // Each line begins with the number of its filter, 0 for none.
  for (let row = 0; row < height; row++)
    for (let k = 0; k < line; k++) rows[row * (line + 1) + 1 + k] = pixels[row * line + k];
  const header = [...bigEndian(width), ...bigEndian(height), 8, 6, 0, 0, 0];
  return joinBytes([
    Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10),
    chunk('IHDR', Uint8Array.from(header)),
    chunk('IDAT', storedZlib(rows)),
    chunk('IEND', new Uint8Array()),
  ]);
}

function chunk(type: string, data: Uint8Array): Uint8Array {
  const body = joinBytes([Uint8Array.from(type, letter => letter.charCodeAt(0)), data]);
  return joinBytes([bigEndian(data.length), body, bigEndian(crc32(body))]);
}

function storedZlib(data: Uint8Array): Uint8Array {
  const parts: Uint8Array[] = [Uint8Array.of(0x78, 0x01)];
  let at = 0;
  do {
    const block = data.subarray(at, at + BLOCK);
    at += BLOCK;
    const { length } = block;
    const isLast = at >= data.length ? 1 : 0;
    parts.push(Uint8Array.of(isLast, length, length >> 8, ~length, ~length >> 8), block);
  } while (at < data.length);
  parts.push(bigEndian(adler32(data)));
  return joinBytes(parts);
}

function adler32(data: Uint8Array): number {
  let a = 1;
  let b = 0;
  for (const byte of data) {
    a = (a + byte) % 65521;
    b = (b + a) % 65521;
  }
  return b * 65536 + a;
}

function bigEndian(value: number): Uint8Array {
  return Uint8Array.of(value >>> 24, value >>> 16, value >>> 8, value);
}
