/** Converts the numbers of a tile to the bytes of a picture. */

/** Converts a brightness and two color differences to red, green and blue. */
export function mixColors(red: usize, green: usize, blue: usize, count: i32, isWhole: bool): void {
  for (let i: usize = 0; i < (count as usize) << 2; i += 4) {
    if (isWhole) {
      const u = load<i32>(green + i);
      const v = load<i32>(blue + i);
      const g = load<i32>(red + i) - ((u + v) >> 2);
      store<i32>(red + i, v + g);
      store<i32>(green + i, g);
      store<i32>(blue + i, u + g);
    } else {
      const light = load<f32>(red + i);
      const u = load<f32>(green + i);
      const v = load<f32>(blue + i);
      store<f32>(red + i, light + 1.402 * v);
      store<f32>(green + i, light - 0.34413 * u - 0.71414 * v);
      store<f32>(blue + i, light + 1.772 * u);
    }
  }
}

/**
 * Writes the samples of a component as bytes, `step` apart, in rows of `pitch` bytes. The tile covers the
 * positions from (left, top) to (right, bottom). Each sample covers dx × dy of them, and the first sample has
 * the index (x0, y0).
 */
export function writeSamples(
  from: usize,
  width: i32,
  height: i32,
  x0: i32,
  y0: i32,
  dx: i32,
  dy: i32,
  left: i32,
  top: i32,
  right: i32,
  bottom: i32,
  bits: i32,
  isWhole: bool,
  to: usize,
  step: i32,
  pitch: i32,
): void {
  for (let y = top; y < bottom; y++) {
    const row = from + (min(max(y / dy - y0, 0), height - 1) * width) * 4;
    const start = to + (y - top) * pitch;
    if (dx == 1) writeRow(row, min(right - left, width), bits, isWhole, start, step);
    else {
      for (let x = left; x < right; x++) {
        const place = min(max(x / dx - x0, 0), width - 1) << 2;
        writeRow(row + place, 1, bits, isWhole, start + (x - left) * step, step);
      }
    }
  }
}

/** A separate function, because JavaScript engines optimize functions that are called often. */
function writeRow(from: usize, count: i32, bits: i32, isWhole: bool, to: usize, step: i32): void {
  const middle: i32 = 1 << (min(bits, 31) - 1);
  const most = (((1 as u64) << bits) - 1) as f64;
  const scale = 255 / most;
  for (const end = from + (count << 2); from < end; from += 4, to += step) {
    const value = isWhole ? load<i32>(from) : (nearest(load<f32>(from)) as i32);
    if (bits == 8) store<u8>(to, min(max(value + 128, 0), 255));
    else store<u8>(to, (min(max((value as f64) + (middle as f64), 0), most) * scale + 0.5) as u8);
  }
}
