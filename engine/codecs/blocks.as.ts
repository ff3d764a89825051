import { CHANCE, decode, exchange, left, setLeft, startDecoding } from './mq.as';

/**
 * Decodes the code blocks of JPEG 2000: up to 4,096 coefficients, one bit plane after another, each in three
 * passes.
 * Four coefficients below each other share a word of flags. Bits 0 to 17 tell which of them and their
 * neighbors are significant, with three bits for each row from the one above to the one below. So the context
 * of a coefficient depends on nine successive bits. Then follow the signs of these six rows, and for each of
 * the four coefficients, whether it was refined and whether the first pass of this plane has visited it.
 */
const SIGNIFICANT: u32 = 0x3ffff;
const SELF: u32 = 0x10;
const AROUND: u32 = 0x1ef;
const SIGNS: i32 = 18;
const REFINED: i32 = 24;
const VISITED: i32 = 28;

/** The limits for block sizes guarantee that no block needs more, including the border around the flags. */
const flags: usize = memory.data(4 * 4096, 16);
const values: usize = memory.data(4 * 4096, 16);

/** The contexts: 0 to 8 for significance, 9 to 13 for signs, 14 to 16 for further bits. */
const contexts: usize = memory.data(32, 16);
const RUN: usize = 17;
const UNIFORM: usize = 18;

/** Contexts by the nine flags, with one table each for the LL and LH bands, the HL bands and the HH bands. */
const ZERO: usize = memory.data(3 * 512, 16);
/** The context of a sign, with bit 7 set if it is inverted, by four neighbors' significance and signs. */
const SIGN: usize = memory.data(256, 16);

fillTables();

function fillTables(): void {
  for (let i = 0; i < 512; i++) {
    const h = ((i >> 3) & 1) + ((i >> 5) & 1);
    const v = ((i >> 1) & 1) + ((i >> 7) & 1);
    const d = (i & 1) + ((i >> 2) & 1) + ((i >> 6) & 1) + ((i >> 8) & 1);
    store<u8>(ZERO + i, straight(h, v, d));
    store<u8>(ZERO + 512 + i, straight(v, h, d));
    store<u8>(ZERO + 1024 + i, diagonal(h + v, d));
  }
  for (let i = 0; i < 256; i++) {
    const h = sum(i, 0);
    const v = sum(i, 2);
    const isInverted = h < 0 || (h == 0 && v < 0);
    const context = h == 0 ? (v ? 10 : 9) : 12 + (isInverted ? -v : v);
    store<u8>(SIGN + i, isInverted ? context | 128 : context);
  }
}

function straight(h: i32, v: i32, d: i32): i32 {
  if (h == 2) return 8;
  if (h == 1) return v ? 7 : d ? 6 : 5;
  return v ? 2 + v : min(d, 2);
}

function diagonal(hv: i32, d: i32): i32 {
  if (d > 2) return 8;
  if (d == 2) return hv ? 7 : 6;
  return 3 * d + min(hv, 2);
}

/** Returns the combined sign of two neighbors: -1, 0 or 1. */
function sum(bits: i32, first: i32): i32 {
  const one = (bits >> first) & 1 ? 1 - 2 * ((bits >> (first + 4)) & 1) : 0;
  const other = (bits >> (first + 1)) & 1 ? 1 - 2 * ((bits >> (first + 5)) & 1) : 0;
  return max(-1, min(1, one + other));
}

const BYPASS = 1;
const RESET = 2;
const CAUSAL = 8;
const MARKED = 32;

let width: i32 = 0;
let height: i32 = 0;
/** The number of bytes from a word of flags to the one below. */
let pitch: i32 = 0;
let isCausal: bool = false;
let zero: usize = 0;

/** The value of the bit plane, and half of it. Values have one fractional bit. */
let one: u32 = 0;
let half: u32 = 0;

/**
 * Decodes a block. `pieces` has three numbers for each piece of data: its address, its end and its number of
 * passes. `planes` is the number of bit planes, counted from that of the first pass. Writes the coefficients
 * to `to`, in rows of `stride` bytes: as integers if `step` is 0, or else as multiples of it. `shift` is the
 * number of bits by which a region of interest was raised.
 */
export function decodeCodeBlock(
  pieces: usize,
  count: i32,
  w: i32,
  h: i32,
  planes: i32,
  style: i32,
  band: i32,
  shift: i32,
  step: f32,
  to: usize,
  stride: i32,
): void {
  width = w;
  height = h;
  pitch = (w + 2) << 2;
  isCausal = (style & CAUSAL) != 0;
  zero = ZERO + 512 * band;
  memory.fill(flags, 0, pitch * (((h + 3) >> 2) + 2));
  memory.fill(values, 0, (w * h) << 2);
  resetContexts();
  let pass = 0;
  let plane = planes - 1;
  for (let i = 0; i < count && plane >= 0; i++) {
    const piece = pieces + 12 * i;
    const isRaw = style & BYPASS && pass >= 10 && pass % 3;
    if (isRaw) startRaw(load<u32>(piece), load<u32>(piece, 4));
    else startDecoding(load<u32>(piece), load<u32>(piece, 4));
    for (let left = load<i32>(piece, 8); left > 0 && plane >= 0; left--) {
      one = 2 << plane;
      half = 1 << plane;
      const kind = pass++ % 3;
      if (kind == 1) isRaw ? findRaw() : find();
      else if (kind == 2) isRaw ? refineRaw() : refine();
      else {
        cleanUp();
        if (style & MARKED) for (let k = 0; k < 4; k++) decode(contexts + UNIFORM);
        plane--;
      }
      if (style & RESET) resetContexts();
    }
  }
  write(shift, step, to, stride);
}

function resetContexts(): void {
  memory.fill(contexts, 0, 32);
  store<u8>(contexts, 2 * 4);
  store<u8>(contexts + RUN, 2 * 3);
  store<u8>(contexts + UNIFORM, 2 * 46);
}

// @ts-ignore: decorator
@inline
function flagsAt(x: i32, y: i32): usize {
  return flags + (((y >> 2) + 1) * pitch + ((x + 1) << 2));
}

/** Decodes the sign of a coefficient that has just become significant. */
function readSign(at: usize, k: i32): u32 {
  const own = load<u32>(at);
  const row = own >> (3 * k);
  const west = load<u32>(at - 4) >> (SIGNS + k + 1);
  const east = load<u32>(at + 4) >> (SIGNS + k + 1);
  const signs = own >> (SIGNS + k);
  const index =
    ((row >> 3) & 1) |
    ((row >> 4) & 2) |
    ((row << 1) & 4) |
    ((row >> 4) & 8) |
    ((west & 1) << 4) |
    ((east & 1) << 5) |
    ((signs & 1) << 6) |
    ((signs & 4) << 5);
  const entry = load<u8>(SIGN + index) as u32;
  return decode(contexts + (entry & 127)) ^ (entry >> 7);
}

/** Marks a coefficient as significant for itself and its neighbors. */
function setSignificant(at: usize, x: i32, y: i32, k: i32, sign: u32): void {
  store<u32>(values + (((y + k) * width + x) << 2), one | half | (sign << 31));
  const row = 3 * (k + 1);
  store<u32>(at, load<u32>(at) | (2 << row) | (sign << (SIGNS + k + 1)));
  store<u32>(at - 4, load<u32>(at - 4) | (4 << row));
  store<u32>(at + 4, load<u32>(at + 4) | (1 << row));
  if (k == 0 && !isCausal) {
    const above = at - pitch;
    store<u32>(above, load<u32>(above) | (1 << 16) | (sign << (SIGNS + 5)));
    store<u32>(above - 4, load<u32>(above - 4) | (1 << 17));
    store<u32>(above + 4, load<u32>(above + 4) | (1 << 15));
  } else if (k == 3) {
    const below = at + pitch;
    store<u32>(below, load<u32>(below) | 2 | (sign << SIGNS));
    store<u32>(below - 4, load<u32>(below - 4) | 4);
    store<u32>(below + 4, load<u32>(below + 4) | 1);
  }
}

/**
 * The three passes below decode symbols inline and keep `left` from `mq` in a local variable, since decoding
 * spends most of its time here.
 */

/** The first pass: coefficients that aren't significant but have a significant neighbor. */
function find(): void {
  const table = zero;
  let distance = left;
  for (let y = 0; y < height; y += 4) {
    const all = (1 << min(4, height - y)) - 1;
    let at = flagsAt(0, y);
    for (let x = 0; x < width; x++, at += 4) {
      let word = load<u32>(at);
      if (!(word & SIGNIFICANT)) continue;
      for (let rest = ~significantRows(word) & all; rest; rest &= rest - 1) {
        const k = ctz(rest) as i32;
        const around = word >> (3 * k);
        if (!(around & AROUND)) continue;
        word |= 1 << (VISITED + k);
        const context = contexts + load<u8>(table + (around & AROUND));
        const state = load<u8>(context) as u32;
        let symbol = state & 1;
        distance -= load<i32>(CHANCE + (state << 2));
        if (distance < 0) {
          setLeft(distance);
          symbol = exchange(context, state);
          distance = left;
        }
        if (!symbol) continue;
        store<u32>(at, word);
        setLeft(distance);
        setSignificant(at, x, y, k, readSign(at, k));
        distance = left;
        word = load<u32>(at);
      }
      store<u32>(at, word);
    }
  }
  setLeft(distance);
}

/** Returns a bit for each of the four coefficients that is significant. */
// @ts-ignore: decorator
@inline
function significantRows(word: u32): u32 {
  return ((word >> 4) & 1) | ((word >> 6) & 2) | ((word >> 8) & 4) | ((word >> 10) & 8);
}

/** The second pass: the next bit of each significant coefficient. */
function refine(): void {
  const change = half;
  let distance = left;
  for (let y = 0; y < height; y += 4) {
    let at = flagsAt(0, y);
    for (let x = 0; x < width; x++, at += 4) {
      let word = load<u32>(at);
      const first = values + ((y * width + x) << 2);
      for (let rest = significantRows(word) & ~(word >> VISITED); rest; rest &= rest - 1) {
        const k = ctz(rest) as i32;
        const around = word >> (3 * k);
        const value = first + ((k * width) << 2);
        const context = contexts + ((word >> (REFINED + k)) & 1 ? 16 : around & AROUND ? 15 : 14);
        const state = load<u8>(context) as u32;
        let symbol = state & 1;
        distance -= load<i32>(CHANCE + (state << 2));
        if (distance < 0) {
          setLeft(distance);
          symbol = exchange(context, state);
          distance = left;
        }
        store<u32>(value, load<u32>(value) + change - ((symbol - 1) & (2 * change)));
        word |= 1 << (REFINED + k);
      }
      store<u32>(at, word);
    }
  }
  setLeft(distance);
}

/** The third pass: all other coefficients. Four without any significant neighbor start with a shared bit. */
function cleanUp(): void {
  const table = zero;
  let distance = left;
  for (let y = 0; y < height; y += 4) {
    const rows = min(4, height - y);
    let at = flagsAt(0, y);
    for (let x = 0; x < width; x++, at += 4) {
      let word = load<u32>(at);
      let k = 0;
      if (rows == 4 && !(word & (SIGNIFICANT | (0xf << VISITED)))) {
        setLeft(distance);
        const isAny = decode(contexts + RUN);
        if (isAny) {
          k = (decode(contexts + UNIFORM) << 1) as i32;
          k |= decode(contexts + UNIFORM) as i32;
          setSignificant(at, x, y, k, readSign(at, k));
          word = load<u32>(at);
          k++;
        }
        distance = left;
        if (!isAny) continue;
      }
      const known = significantRows(word) | (word >> VISITED);
      for (let rest = ~known & ((1 << rows) - (1 << k)); rest; rest &= rest - 1) {
        k = ctz(rest) as i32;
        const around = word >> (3 * k);
        const context = contexts + load<u8>(table + (around & AROUND));
        const state = load<u8>(context) as u32;
        let symbol = state & 1;
        distance -= load<i32>(CHANCE + (state << 2));
        if (distance < 0) {
          setLeft(distance);
          symbol = exchange(context, state);
          distance = left;
        }
        if (!symbol) continue;
        setLeft(distance);
        setSignificant(at, x, y, k, readSign(at, k));
        distance = left;
        word = load<u32>(at);
      }
      store<u32>(at, word & ~(0xf << VISITED));
    }
  }
  setLeft(distance);
}

/** The reader for uncoded bits. The byte after FF has only seven bits. */
let rawAt: usize = 0;
let rawEnd: usize = 0;
let rawByte: u32 = 0;
let rawBits: i32 = 0;

function startRaw(from: usize, to: usize): void {
  rawAt = from;
  rawEnd = to;
  rawByte = 0;
  rawBits = 0;
}

function rawBit(): u32 {
  if (!rawBits) {
    rawBits = rawByte == 0xff ? 7 : 8;
    rawByte = rawAt < rawEnd ? load<u8>(rawAt++) : 0xff;
  }
  return (rawByte >> --rawBits) & 1;
}

function findRaw(): void {
  for (let y = 0; y < height; y += 4) {
    const rows = min(4, height - y);
    for (let x = 0; x < width; x++) {
      const at = flagsAt(x, y);
      for (let k = 0; k < rows; k++) {
        const word = load<u32>(at);
        const around = word >> (3 * k);
        if (around & SELF || !(around & AROUND)) continue;
        store<u32>(at, word | (1 << (VISITED + k)));
        if (rawBit()) setSignificant(at, x, y, k, rawBit());
      }
    }
  }
}

function refineRaw(): void {
  for (let y = 0; y < height; y += 4) {
    const rows = min(4, height - y);
    for (let x = 0; x < width; x++) {
      const at = flagsAt(x, y);
      for (let k = 0; k < rows; k++) {
        const word = load<u32>(at);
        if (!((word >> (3 * k)) & SELF) || (word >> (VISITED + k)) & 1) continue;
        const value = values + (((y + k) * width + x) << 2);
        store<u32>(value, load<u32>(value) + (rawBit() ? half : -half));
        store<u32>(at, word | (1 << (REFINED + k)));
      }
    }
  }
}

function write(shift: i32, step: f32, to: usize, stride: i32): void {
  const raised: u32 = shift ? 2 << shift : 0xffffffff;
  let from = values;
  for (let y = 0; y < height; y++, to += stride) {
    for (let end = from + (width << 2), at = to; from < end; from += 4, at += 4) {
      const value = load<i32>(from);
      const sign = value >> 31;
      let size = value & 0x7fffffff;
      if ((size as u32) >= raised) size >>= shift;
      if (step == 0) store<i32>(at, ((size >> 1) ^ sign) - sign);
      else store<f32>(at, (((size ^ sign) - sign) as f32) * step * 0.5);
    }
  }
}
