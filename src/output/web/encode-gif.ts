import { GrowingBytes } from '../../base/growing-bytes';
import type { IndexedImage } from '../../base/raster-image';

/** The maximum number of codes in the GIF dictionary. */
const TABLE = 4096;
/** The size of the hash table. Twice the number of codes keeps collisions rare. */
const PLACES = 2 * TABLE;
const LONGEST_BLOCK = 255;

/** Encodes an image as a GIF file. Browsers show interlaced files coarsely at first while they load. */
export function encodeGif(
  width: number,
  height: number,
  { palette, indices, transparent }: IndexedImage,
  { interlace = false } = {},
): Uint8Array<ArrayBuffer> {
  const bits = Math.max(1, Math.ceil(Math.log2(Math.max(2, palette.length))));
  const output = new GrowingBytes(4096);
  const write = (...bytes: number[]) => {
    output.reserve(bytes.length);
    for (const byte of bytes) output.data[output.length++] = byte;
  };
  const size = [width, width >> 8, height, height >> 8];
  write(...Array.from('GIF89a', letter => letter.charCodeAt(0)), ...size);
  write(0x80 | ((bits - 1) << 4) | (bits - 1), 0, 0);
  for (let i = 0; i < 1 << bits; i++) write(...(palette[i] ?? [0, 0, 0]));
  if (transparent >= 0) write(0x21, 0xf9, 4, 1, 0, 0, transparent, 0);
  write(0x2c, 0, 0, 0, 0, ...size, interlace ? 0x40 : 0);
  const codeSize = Math.max(2, bits);
  write(codeSize);
  lzwEncode(output, interlace ? interlaced(indices, width, height) : indices, codeSize);
  write(0x3b);
  return output.written();
}

/** Returns the row order of interlaced GIF files. */
export function interlaceRows(height: number): number[] {
  const rows: number[] = [];
  for (const [first, step] of [
    [0, 8],
    [4, 8],
    [2, 4],
    [1, 2],
  ])
    for (let row = first; row < height; row += step) rows.push(row);
  return rows;
}

function interlaced(indices: Uint8Array, width: number, height: number): Uint8Array {
  const result = new Uint8Array(indices.length);
  interlaceRows(height).forEach((row, i) => {
    result.set(indices.subarray(row * width, (row + 1) * width), i * width);
  });
  return result;
}

/** Writes palette indices as LZW codes, least significant bit first, in blocks preceded by their length. */
function lzwEncode(output: GrowingBytes, indices: Uint8Array, codeSize: number): void {
  const clear = 1 << codeSize;
  let width = codeSize + 1;
  let free = clear + 2;
  let bits = 0;
  let bitCount = 0;
  // The position of the current block's length byte.
  let blockStart = -1;
  const writeByte = (byte: number) => {
    if (blockStart < 0) {
      output.reserve(LONGEST_BLOCK + 1);
      blockStart = output.length++;
    }
    output.data[output.length++] = byte;
    if (output.length - blockStart > LONGEST_BLOCK) endBlock();
  };
  const endBlock = () => {
    if (blockStart >= 0) output.data[blockStart] = output.length - blockStart - 1;
    blockStart = -1;
  };
  const write = (code: number) => {
    bits |= code << bitCount;
    for (bitCount += width; bitCount >= 8; bitCount -= 8) {
      writeByte(bits & 255);
      bits >>>= 8;
    }
  };
  // Hash table of known strings, each stored as the code of its prefix and its last index. 0 marks a free
  // slot.
  const strings = new Uint32Array(PLACES);
  const codes = new Uint16Array(PLACES);
  write(clear);
  let current = indices[0] ?? 0;
  for (let i = 1; i < indices.length; i++) {
    const string = ((current << 8) | indices[i]) + 1;
    let place = Math.imul(string, 0x9e3779b1) >>> 19;
    while (strings[place] && strings[place] !== string) place = (place + 1) % PLACES;
    if (strings[place]) {
      current = codes[place];
      continue;
    }
    write(current);
    if (free < TABLE) {
      strings[place] = string;
      codes[place] = free;
      if (free === 1 << width && width < 12) width++;
      free++;
    } else {
      write(clear);
      strings.fill(0);
      width = codeSize + 1;
      free = clear + 2;
    }
    current = indices[i];
  }
  if (indices.length) write(current);
  write(clear + 1);
  if (bitCount) writeByte(bits & 255);
  endBlock();
  output.reserve(1);
  output.data[output.length++] = 0;
}
