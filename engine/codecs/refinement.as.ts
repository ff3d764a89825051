import { Bitmap, blackenPixel, pixel, rowOf } from './bitmap.as';
import { MOST_MISSING } from './generic.as';
import { decode, missing } from './mq.as';

/** Decodes JBIG2's refinement regions, in which pixels depend on their neighbors and a similar bitmap. */

/** The two movable pixels, in the new bitmap and in the reference. Only the first template has them. */
let newX: i32 = -1;
let newY: i32 = -1;
let oldX: i32 = -1;
let oldY: i32 = -1;

export function moveRefinementPixels(x1: i32, y1: i32, x2: i32, y2: i32): void {
  newX = x1;
  newY = y1;
  oldX = x2;
  oldY = y2;
}

/**
 * Decodes into a white bitmap and returns the number of rows in the data. The pixel at (x, y) corresponds to
 * the reference's at (x - dx, y - dy). With `typicalRows`, pixels may be omitted where the reference has a
 * single color all around.
 */
export function decodeRefinement(
  bitmap: Bitmap,
  reference: Bitmap,
  dx: i32,
  dy: i32,
  template: i32,
  typicalRows: bool,
  contexts: usize,
): i32 {
  let isTypical: u32 = 0;
  for (let y = 0; y < bitmap.height; y++) {
    if (missing > MOST_MISSING) return y;
    if (typicalRows) isTypical ^= decode(contexts + (template ? 0x80 : 0x100));
    const row = rowOf(bitmap, y);
    const oldRow = y - dy;
    // Three pixels each from three rows of the reference and from the new row above. The rightmost pixel is
    // the lowest bit.
    let r0 = pixel(reference, -dx, oldRow - 1) | (pixel(reference, -dx - 1, oldRow - 1) << 1);
    let r1 = pixel(reference, -dx, oldRow) | (pixel(reference, -dx - 1, oldRow) << 1);
    let r2 = pixel(reference, -dx, oldRow + 1) | (pixel(reference, -dx - 1, oldRow + 1) << 1);
    let above = pixel(bitmap, 0, y - 1);
    let symbol: u32 = 0;
    for (let x = 0; x < bitmap.width; x++) {
      const next = x - dx + 1;
      r0 = ((r0 << 1) | pixel(reference, next, oldRow - 1)) & 7;
      r1 = ((r1 << 1) | pixel(reference, next, oldRow)) & 7;
      r2 = ((r2 << 1) | pixel(reference, next, oldRow + 1)) & 7;
      above = ((above << 1) | pixel(bitmap, x + 1, y - 1)) & 7;
      const all = r0 & r1 & r2;
      if (isTypical && (all == 7 || !(r0 | r1 | r2))) symbol = all & 1;
      else {
        let context = symbol | ((above & 3) << 1);
        if (template) {
          context |= ((above >> 2) << 3) | ((r2 & 3) << 4) | (r1 << 6) | (((r0 >> 1) & 1) << 9);
        } else {
          context |= (pixel(bitmap, x + newX, y + newY) << 3) | (r2 << 4) | (r1 << 7) | ((r0 & 3) << 10);
          context |= pixel(reference, x - dx + oldX, oldRow + oldY) << 12;
        }
        symbol = decode(contexts + context);
      }
      if (symbol) blackenPixel(row, x);
    }
  }
  return bitmap.height;
}
