import { GrowingBytes } from './growing-bytes';

/** The LZW variant of TIFF and PDF: codes of 9 to 12 bits, highest bit first. */

const CLEAR = 256;
const END = 257;
const FIRST_FREE = 258;
const TABLE = 4096;

/**
 * Decompresses at most `limit` bytes. Returns everything before the first error in damaged data. With
 * `earlyChange`, codes get longer one code earlier than necessary, as in TIFF and most PDF files. Calls
 * `ended` with the number of bytes read, for data that is followed by more.
 */
export function lzwDecode(
  bytes: Uint8Array,
  earlyChange = 1,
  limit?: number,
  ended?: (consumed: number) => void,
): Uint8Array<ArrayBuffer> {
  const output = new GrowingBytes(3 * bytes.length, limit);
  // Each code stands for earlier output: the string of the previous code and one more byte.
  const starts = new Uint32Array(TABLE);
  const lengths = new Uint32Array(TABLE);
  let free = FIRST_FREE;
  let width = 9;
  let last = -1;
  let lastLength = 0;
  let bits = 0;
  let bitCount = 0;
  let at = 0;
  while (!output.isFull) {
    while (bitCount < width && at < bytes.length) {
      bits = ((bits << 8) | bytes[at++]) & 0xffffff;
      bitCount += 8;
    }
    if (bitCount < width) break;
    bitCount -= width;
    const code = (bits >> bitCount) & ((1 << width) - 1);
    if (code === END) break;
    if (code === CLEAR) {
      free = FIRST_FREE;
      width = 9;
      last = -1;
      continue;
    }
    if (last >= 0 && free < TABLE) {
      starts[free] = last;
      lengths[free++] = lastLength + 1;
    }
    if (code >= free) break;
    last = output.length;
    lastLength = code < CLEAR ? 1 : lengths[code];
    if (code >= CLEAR) output.repeat(starts[code], lastLength);
    else if (output.reserve(1)) output.data[output.length++] = code;
    if (free + earlyChange >= 1 << width && width < 12) width++;
  }
  ended?.(at - (bitCount >> 3));
  return output.written();
}

/** Size of the hash table: twice the number of strings, so that collisions are rare. */
const PLACES = 2 * TABLE;

/** Compresses bytes for `lzwDecode` with an early change. */
export function lzwEncode(bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const output = new GrowingBytes(bytes.length >> 1);
  let bits = 0;
  let bitCount = 0;
  let width = 9;
  const write = (code: number) => {
    bits = (bits << width) | code;
    bitCount += width;
    output.reserve(3);
    while (bitCount >= 8) {
      bitCount -= 8;
      output.data[output.length++] = bits >> bitCount;
    }
    bits &= (1 << bitCount) - 1;
  };
  // Known strings, each stored as the code of all but its last byte and that byte; 0 marks a free place.
  const strings = new Uint32Array(PLACES);
  const codes = new Uint16Array(PLACES);
  let free = FIRST_FREE;
  const add = () => {
    free++;
    if (free === 1 << width && width < 12) width++;
  };
  write(CLEAR);
  let current = -1;
  for (const byte of bytes) {
    if (current < 0) {
      current = byte;
      continue;
    }
    const string = ((current << 8) | byte) + 1;
    let place = Math.imul(string, 0x9e3779b1) >>> 19;
    while (strings[place] && strings[place] !== string) place = (place + 1) % PLACES;
    if (strings[place]) {
      current = codes[place];
      continue;
    }
    write(current);
    strings[place] = string;
    codes[place] = free;
    add();
    if (free === 4094) {
      write(CLEAR);
      strings.fill(0);
      free = FIRST_FREE;
      width = 9;
    }
    current = byte;
  }
  if (current >= 0) {
    write(current);
    add();
  }
  write(END);
  if (bitCount) output.data[output.length++] = bits << (8 - bitCount);
  return output.written();
}
