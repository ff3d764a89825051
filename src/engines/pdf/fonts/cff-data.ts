/** The building blocks of CFF fonts: lists of data, and dictionaries of numbers. */

/** Reads a list of data, and returns where it ends. */
export function readIndex(bytes: Uint8Array, start: number): { items: Uint8Array[]; end: number } {
  const count = readNumber(bytes, start, 2);
  if (!count) return { items: [], end: start + 2 };
  const size = readNumber(bytes, start + 2, 1);
  const data = start + 2 + (count + 1) * size;
  if (size < 1 || size > 4 || data >= bytes.length) throw new RangeError('Bad CFF index');
  const offset = (i: number) => data + readNumber(bytes, start + 3 + i * size, size);
  const items = Array.from({ length: count }, (_, i) => bytes.subarray(offset(i), offset(i + 1)));
  return { items, end: offset(count) };
}

/** Reads a number of `size` bytes. */
export function readNumber(bytes: Uint8Array, at: number, size: number): number {
  if (at < 0 || at + size > bytes.length) throw new RangeError('Unexpected end of the font');
  let value = 0;
  for (let i = 0; i < size; i++) value = value * 256 + bytes[at + i];
  return value;
}

/** Returns a number of two bytes, the first of which is from 247 to 254. Charstrings have such numbers, too. */
export const twoByteNumber = (first: number, second: number): number =>
  first < 251 ? (first - 247) * 256 + second + 108 : (251 - first) * 256 - second - 108;

/** Operands by the operator that follows them. */
export type CffDict = ReadonlyMap<number, readonly number[]>;

/** Added to the second byte of two-byte operators. */
export const ESCAPE = 1200;

export function readDict(bytes: Uint8Array): CffDict {
  const dict = new Map<number, number[]>();
  let numbers: number[] = [];
  for (let at = 0; at < bytes.length; ) {
    const byte = bytes[at++];
    if (byte < 22) {
      dict.set(byte === 12 ? ESCAPE + bytes[at++] : byte, numbers);
      numbers = [];
    } else if (byte === 28) {
      numbers.push(((bytes[at] << 24) | (bytes[at + 1] << 16)) >> 16);
      at += 2;
    } else if (byte === 29) {
      numbers.push((bytes[at] << 24) | (bytes[at + 1] << 16) | (bytes[at + 2] << 8) | bytes[at + 3]);
      at += 4;
    } else if (byte === 30) {
      let text = '';
      for (let isOver = false; !isOver && at < bytes.length; ) {
        const pair = bytes[at++];
        for (const digit of [pair >> 4, pair & 15]) {
          isOver ||= digit > 14 || digit === 13;
          if (!isOver) text += DIGITS[digit];
        }
      }
      numbers.push(Number(text) || 0);
    } else if (byte > 31 && byte < 247) numbers.push(byte - 139);
    else if (byte > 246 && byte < 255) numbers.push(twoByteNumber(byte, bytes[at++]));
  }
  return dict;
}

const DIGITS = ['0', '1', '2', '3', '4', '5', '6', '7', '8', '9', '.', 'E', 'E-', '', '-'];
