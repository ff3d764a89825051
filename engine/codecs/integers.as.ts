import { decode } from './mq.as';

/** Decodes the numbers in JBIG2 data. */

/** Returns an integer, or NaN for "out of band". Needs 512 contexts. */
export function decodeInteger(contexts: usize): f64 {
  let before: u32 = 1;
  let value: u32 = 0;
  let wanted = 2;
  let least: f64 = 0;
  let isNegative: u32 = 0;
  // First the sign, then up to five bits that tell the range, then the value within it.
  for (let i = 0; i < 6; i++) {
    const bit = decode(contexts + before);
    before = (before << 1) | bit;
    if (i == 0) isNegative = bit;
    else if (!bit) break;
    else {
      wanted = i == 1 ? 4 : i == 2 ? 6 : i == 3 ? 8 : i == 4 ? 12 : 32;
      least = i == 1 ? 4 : i == 2 ? 20 : i == 3 ? 84 : i == 4 ? 340 : 4436;
    }
  }
  for (let i = 0; i < wanted; i++) {
    const bit = decode(contexts + before);
    before = before < 256 ? (before << 1) | bit : (((before << 1) | bit) & 511) | 256;
    value = (value << 1) | bit;
  }
  const size = (value as f64) + least;
  if (!isNegative) return size;
  return size ? -size : NaN;
}

/** Returns a symbol's number with the given number of bits. Needs 2 ** (bits + 1) contexts. */
export function decodeSymbolId(contexts: usize, bits: i32): u32 {
  let id: u32 = 1;
  for (let i = 0; i < bits; i++) id = (id << 1) | decode(contexts + id);
  return id - (1 << bits);
}
