import { take } from './memory.as';

/**
 * A black-and-white picture with one bit per pixel, 1 for black. Two white rows precede the first one, and at
 * least two white bytes follow each row, so that reading a pixel's neighbors needs no bounds checks.
 */
@unmanaged
export class Bitmap {
  width: i32;
  height: i32;
  /** The number of bytes from one row to the next. */
  stride: i32;
  /** The address of the first row. */
  rows: usize;
}

export function newBitmap(width: i32, height: i32): Bitmap {
  const stride = (width + 7) / 8 + 2;
  const bitmap = changetype<Bitmap>(take(offsetof<Bitmap>()));
  bitmap.width = width;
  bitmap.height = height;
  bitmap.stride = stride;
  // The additional bytes allow reading shifted rows in whole words.
  bitmap.rows = take((stride as u32) * ((height as u32) + 2) + 8) + 2 * stride;
  return bitmap;
}

/** Returns a pixel. Pixels outside the bitmap are white. */
export function pixel(bitmap: Bitmap, x: i32, y: i32): u32 {
  if ((x as u32) >= (bitmap.width as u32) || (y as u32) >= (bitmap.height as u32)) return 0;
  return (load<u8>(rowOf(bitmap, y) + (x >> 3)) >> (7 - (x & 7))) & 1;
}

// @ts-ignore: decorator
@inline
export function rowOf(bitmap: Bitmap, y: i32): usize {
  return bitmap.rows + (y as usize) * (bitmap.stride as usize);
}

export function blackenPixel(row: usize, x: i32): void {
  const at = row + (x >> 3);
  store<u8>(at, (load<u8>(at) as i32) | (0x80 >> (x & 7)));
}

/** Makes all rows from `firstRow` on black. */
export function blacken(bitmap: Bitmap, firstRow: i32): void {
  const bytes = (bitmap.width + 7) / 8;
  const last: u32 = (0xff00 >> (((bitmap.width - 1) & 7) + 1)) & 0xff;
  for (let y = firstRow; y < bitmap.height; y++) {
    const row = rowOf(bitmap, y);
    memory.fill(row, 0xff, bytes);
    if (bytes) store<u8>(row + bytes - 1, last);
  }
}

export const OR = 0;
export const AND = 1;
export const XOR = 2;
export const XNOR = 3;
export const REPLACE = 4;

/** Draws one bitmap onto another, clipped at the borders. */
export function compose(target: Bitmap, source: Bitmap, x: i32, y: i32, operator: i32): void {
  const left = max(x, 0);
  const right = min((x as i64) + source.width, target.width as i64) as i32;
  const top = max(y, 0);
  const bottom = min((y as i64) + source.height, target.height as i64) as i32;
  if (left >= right) return;
  const first = left >> 3;
  const last = (right - 1) >> 3;
  const firstMask: u32 = 0xff >> (left & 7);
  const lastMask: u32 = (0xff00 >> (((right - 1) & 7) + 1)) & 0xff;
  for (let row = top; row < bottom; row++) {
    const to = rowOf(target, row);
    const from = rowOf(source, row - y);
    for (let byte = first; byte <= last; byte++) {
      const mask = (byte == first ? firstMask : 0xff) & (byte == last ? lastMask : 0xff);
      const at = 8 * byte - x;
      const pair = bswap(load<u16>(from + (at >> 3))) as u32;
      const bits = (pair >> (8 - (at & 7))) & 0xff;
      const old = load<u8>(to + byte) as u32;
      store<u8>(to + byte, (old & ~mask) | (combine(old, bits, operator) & mask));
    }
  }
}

function combine(old: u32, bits: u32, operator: i32): u32 {
  if (operator == OR) return old | bits;
  if (operator == AND) return old & bits;
  if (operator == XOR) return old ^ bits;
  if (operator == XNOR) return ~(old ^ bits);
  return bits;
}
