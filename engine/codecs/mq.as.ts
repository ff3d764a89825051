/**
 * The arithmetic decoder of JBIG2 and JPEG 2000. A context is a byte: twice the number of its state, plus its
 * more probable symbol.
 * The standard keeps an interval A and a code C, and subtracts the probability of the other symbol from both.
 * Nothing else happens while A stays above one half and C above zero. So only the smaller of these two
 * distances is kept (`left`), and most decisions take one subtraction and one comparison.
 */
export let left: i32 = 0;

/** The interval and the code, each minus `left`. */
let interval: u32 = 0;
let code: u32 = 0;

let bitsReady: i32 = 0;
let at: usize = 0;
let end: usize = 0;

/** The number of bytes read beyond the end of the data. After a few of them, the output is noise. */
export let missing: i32 = 0;

/** For each pair of state and symbol: the probability of the other symbol, and the next states. */
export const CHANCE: usize = memory.data(96 * 4, 16);
const AFTER: usize = memory.data(192);

/** For each state: probability, next state for the likely and the other symbol, and whether they swap. */
const STATES: usize = memory.data<u16>([
  0x5601, 1, 1, 1, 0x3401, 2, 6, 0, 0x1801, 3, 9, 0, 0x0ac1, 4, 12, 0, 0x0521, 5, 29, 0, 0x0221, 38, 33, 0,
  0x5601, 7, 6, 1, 0x5401, 8, 14, 0, 0x4801, 9, 14, 0, 0x3801, 10, 14, 0, 0x3001, 11, 17, 0, 0x2401, 12, 18, 0,
  0x1c01, 13, 20, 0, 0x1601, 29, 21, 0, 0x5601, 15, 14, 1, 0x5401, 16, 14, 0, 0x5101, 17, 15, 0, 0x4801, 18, 16, 0,
  0x3801, 19, 17, 0, 0x3401, 20, 18, 0, 0x3001, 21, 19, 0, 0x2801, 22, 19, 0, 0x2401, 23, 20, 0, 0x2201, 24, 21, 0,
  0x1c01, 25, 22, 0, 0x1801, 26, 23, 0, 0x1601, 27, 24, 0, 0x1401, 28, 25, 0, 0x1201, 29, 26, 0, 0x1101, 30, 27, 0,
  0x0ac1, 31, 28, 0, 0x09c1, 32, 29, 0, 0x08a1, 33, 30, 0, 0x0521, 34, 31, 0, 0x0441, 35, 32, 0, 0x02a1, 36, 33, 0,
  0x0221, 37, 34, 0, 0x0141, 38, 35, 0, 0x0111, 39, 36, 0, 0x0085, 40, 37, 0, 0x0049, 41, 38, 0, 0x0025, 42, 39, 0,
  0x0015, 43, 40, 0, 0x0009, 44, 41, 0, 0x0005, 45, 42, 0, 0x0001, 45, 43, 0, 0x5601, 46, 46, 0,
]);

for (let state = 0; state < 47; state++) {
  const row = STATES + (state << 3);
  for (let symbol = 0; symbol < 2; symbol++) {
    const i = 2 * state + symbol;
    store<u32>(CHANCE + (i << 2), (load<u16>(row) as u32) << 16);
    store<u8>(AFTER + 2 * i, (2 * load<u16>(row, 2) + symbol) as u8);
    store<u8>(AFTER + 2 * i + 1, (2 * load<u16>(row, 4) + (symbol ^ load<u16>(row, 6))) as u8);
  }
}

/** Starts decoding the data between two addresses. */
export function startDecoding(from: usize, to: usize): void {
  at = from;
  end = to;
  missing = 0;
  let c = byteAt(at) << 16;
  c = byteIn(c) << 7;
  bitsReady -= 7;
  settle(0x80000000, c);
}

export function missingBytes(): i32 {
  return missing;
}

/** Returns the next symbol for the context at an address. */
// @ts-ignore: decorator
@inline
export function decode(context: usize): u32 {
  const state = load<u8>(context) as u32;
  left -= load<i32>(CHANCE + (state << 2));
  return left >= 0 ? state & 1 : exchange(context, state);
}

/** Loops that keep `left` in a local variable must store it before `exchange` and read it afterward. */
// @ts-ignore: decorator
@inline
export function setLeft(value: i32): void {
  left = value;
}

/** Completes `decode` when `left` is below zero. The outcome is unpredictable, so this avoids branches. */
export function exchange(context: usize, state: u32): u32 {
  const chance = load<u32>(CHANCE + (state << 2));
  let a = interval + (left as u32);
  let c = code + (left as u32);
  const isLower = ((-left) as u32) > code;
  const isOther = ((isLower as u32) ^ ((a < chance) as u32)) as u32;
  store<u8>(context, load<u8>(AFTER + 2 * state + isOther));
  c += select<u32>(chance, 0, isLower);
  a = select<u32>(chance, a, isLower);
  let shift = clz(a) as i32;
  a <<= shift;
  while (shift > bitsReady) {
    c <<= bitsReady;
    shift -= bitsReady;
    c = byteIn(c);
  }
  bitsReady -= shift;
  settle(a, c << shift);
  return (state & 1) ^ isOther;
}

// @ts-ignore: decorator
@inline
function settle(a: u32, c: u32): void {
  const least = select<u32>(a - 0x80000000, c, a - 0x80000000 < c);
  left = least as i32;
  interval = a - least;
  code = c - least;
}

// @ts-ignore: decorator
@inline
function byteAt(address: usize): u32 {
  return address < end ? load<u8>(address) : 0xff;
}

/** Adds the next byte to the code. After FF comes a byte with seven bits, or a larger one as the end mark. */
function byteIn(c: u32): u32 {
  const next = byteAt(at + 1);
  if (byteAt(at) == 0xff) {
    if (next > 0x8f) {
      missing++;
      bitsReady = 8;
      return c + 0xff00;
    }
    at++;
    bitsReady = 7;
    return c + (next << 9);
  }
  at++;
  bitsReady = 8;
  return c + (next << 8);
}


