import { Bitmap, blackenPixel, pixel, rowOf } from './bitmap.as';
import { CHANCE, decode, exchange, left, missing, setLeft } from './mq.as';

/**
 * Decodes JBIG2's generic regions, in which each pixel depends on its neighbors. The context consists of
 * adjacent bits of the current row and the two rows above. Up to four pixels of it may be at other positions.
 */

/** The number of missing bytes after which decoding stops. The rest stays white. */
export const MOST_MISSING = 16;

/** The bits of the context that come from the current row. */
let current: u32 = 0;
/** The shift of the row above at the last pixel of a byte, and the mask of its bits. */
let shift1: u32 = 0;
let mask1: u32 = 0;
/** The same for the second row above, and its shift to the left before that. */
let rise2: u32 = 0;
let shift2: u32 = 0;
let mask2: u32 = 0;
/** The context of the bit that tells whether a row equals the one above. */
let typical: u32 = 0;

/** The moved pixels: bit of the context, x, y. */
const MOVED: usize = memory.data(4 * 12, 4);
let moved: i32 = 0;
let movedBits: u32 = 0;

/** Selects one of the four templates, with all pixels at their default positions. */
export function setTemplate(template: i32): void {
  moved = 0;
  movedBits = 0;
  if (template == 0) choose(0xf, 1, 0x7f0, 11, 6, 0xf800, 0x9b25);
  else if (template == 1) choose(0x7, 2, 0x1f8, 9, 6, 0x1e00, 0x0795);
  else if (template == 2) choose(0x3, 4, 0x7c, 7, 7, 0x380, 0x00e5);
  else choose(0xf, 2, 0x3f0, 0, 0, 0, 0x0195);
}

function choose(row: u32, s1: u32, m1: u32, r2: u32, s2: u32, m2: u32, ltp: u32): void {
  current = row;
  shift1 = s1;
  mask1 = m1;
  rise2 = r2;
  shift2 = s2;
  mask2 = m2;
  typical = ltp;
}

/** Moves the pixel from which a bit of the context is read. */
export function movePixel(bit: i32, x: i32, y: i32): void {
  const at = MOVED + 12 * moved++;
  store<i32>(at, bit);
  store<i32>(at, x, 4);
  store<i32>(at, y, 8);
  movedBits |= 1 << bit;
}

/** Decodes into a white bitmap and returns the number of rows. Pixels that are black in `skip` stay white. */
export function decodeGeneric(bitmap: Bitmap, contexts: usize, typicalRows: bool, skip: Bitmap | null): i32 {
  let isTypical: u32 = 0;
  for (let y = 0; y < bitmap.height; y++) {
    if (missing > MOST_MISSING) return y;
    if (typicalRows) isTypical ^= decode(contexts + typical);
    const row = rowOf(bitmap, y);
    if (isTypical) memory.copy(row, row - bitmap.stride, bitmap.stride);
    else if (moved || skip) decodeFreely(bitmap, y, contexts, skip);
    else decodeRow(row, bitmap.stride, bitmap.width, contexts);
  }
  return bitmap.height;
}

/** The usual case: decodes eight pixels at a time. */
function decodeRow(row: usize, stride: i32, width: i32, contexts: usize): void {
  const above = row - stride;
  const above2 = above - stride;
  const bytes = (width + 7) >> 3;
  const rowMask = current;
  const s1 = shift1;
  const m1 = mask1;
  const s2 = shift2;
  const m2 = mask2;
  let distance = left;
  let done: u32 = 0;
  let line1 = load<u8>(above) as u32;
  let line2 = load<u8>(above2) as u32;
  for (let byte = 0; byte < bytes; byte++) {
    line1 = (line1 << 8) | (load<u8>(above + byte, 1) as u32);
    line2 = (line2 << 8) | (load<u8>(above2 + byte, 1) as u32);
    const unused = byte == bytes - 1 ? 8 * bytes - width : 0;
    if (!(((line1 | line2) & 0x7ffff) | (done & rowMask) | unused)) {
      // If everything around is white and white is likely enough, eight pixels take a single step.
      const state = load<u8>(contexts) as u32;
      const chance = load<i32>(CHANCE + (state << 2));
      if (!(state & 1) && distance >> 3 >= chance) {
        distance -= chance << 3;
        done = 0;
        continue;
      }
    }
    const raised = line2 << rise2;
    for (let i = 7; i >= unused; i--) {
      const context = contexts + ((done & rowMask) | ((line1 >> (s1 + i)) & m1) | ((raised >> (s2 + i)) & m2));
      const state = load<u8>(context) as u32;
      let symbol = state & 1;
      distance -= load<i32>(CHANCE + (state << 2));
      if (distance < 0) {
        setLeft(distance);
        symbol = exchange(context, state);
        distance = left;
      }
      done = (done << 1) | symbol;
    }
    store<u8>(row + byte, done << unused);
  }
  setLeft(distance);
}

/** Decodes a row with moved or skipped pixels. */
function decodeFreely(bitmap: Bitmap, y: i32, contexts: usize, skip: Bitmap | null): void {
  const row = rowOf(bitmap, y);
  const above = row - bitmap.stride;
  const above2 = above - bitmap.stride;
  let done: u32 = 0;
  let line1 = load<u8>(above) as u32;
  let line2 = load<u8>(above2) as u32;
  for (let x = 0; x < bitmap.width; x++) {
    const i = 7 - (x & 7);
    const byte = x >> 3;
    if (i == 7) {
      line1 = (line1 << 8) | (load<u8>(above + byte, 1) as u32);
      line2 = (line2 << 8) | (load<u8>(above2 + byte, 1) as u32);
    }
    let symbol: u32 = 0;
    if (!skip || !pixel(skip, x, y)) {
      let context =
        (done & current) | ((line1 >> (shift1 + i)) & mask1) | (((line2 << rise2) >> (shift2 + i)) & mask2);
      context &= ~movedBits;
      for (let k = 0; k < moved; k++) {
        const at = MOVED + 12 * k;
        context |= pixel(bitmap, x + load<i32>(at, 4), y + load<i32>(at, 8)) << load<i32>(at);
      }
      symbol = decode(contexts + context);
    }
    done = (done << 1) | symbol;
    if (symbol) blackenPixel(row, x);
  }
}
