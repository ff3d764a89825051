import { BLACK, HORIZONTAL, MODE, PASS, WHITE } from './fax-codes.as';
import { mark, release, take } from './memory.as';

/**
 * Decodes group 3 and group 4 fax data. A row is stored as the positions of its color changes, starting with
 * the first change to black, followed by the row's width a few times.
 */
let row: usize = 0;
let reference: usize = 0;
let columns: i32 = 0;

/** In bits. Some zeros follow the data. */
let at: i64 = 0;
let end: i64 = 0;
let base: usize = 0;

/** The number of successive damaged rows after which decoding stops. */
const MOST_DAMAGED = 100;

export const ALIGNED = 1;
export const ENDS_WITH_CODE = 2;

/** The address of the rows, the number of bytes per row, and the end of their memory. */
let output: usize = 0;
let stride: usize = 0;
let limit: usize = 0;
let rowsDone: i32 = 0;

/** Returns the address of the last picture's rows. */
export function faxRows(): usize {
  return output;
}

/** Returns the number of bytes read. */
export function faxConsumed(): u32 {
  return min((at + 7) >> 3, end >> 3) as u32;
}

/**
 * Decodes rows of `width` pixels, with 1 for black, and returns their number: at most `rows`, or any number
 * if that is negative. `k` is negative for group 4, zero for one-dimensional group 3, and positive for rows
 * that specify their coding. The rows are written to white memory at `to`, or to new memory if that is 0.
 */
export function decodeFax(
  from: usize,
  bytes: u32,
  k: i32,
  width: i32,
  rows: i32,
  flags: i32,
  to: usize,
  rowBytes: i32,
): i32 {
  base = from;
  at = 0;
  end = (bytes as i64) << 3;
  columns = width;
  stride = rowBytes;
  rowsDone = 0;
  const start = mark();
  const room = (width + 16) << 2;
  row = take(2 * room);
  reference = row + room;
  output = to ? to : mark();
  limit = to ? to + (rows as usize) * stride : output;
  finishRow(0);
  swap();
  if (k < 0) decodeGroup4(rows, flags);
  else decodeGroup3(k, rows, flags);
  if (to) release(start);
  return rowsDone;
}

function decodeGroup4(rows: i32, flags: i32): void {
  while (rowsDone != rows && at < end) {
    if (flags & ALIGNED) at = (at + 7) & ~7;
    if (flags & ENDS_WITH_CODE && peek(24) == 0x1001) break;
    if (peek(12) == 1) {
      at += 12;
      if (peek(12) == 1) {
        at += 12;
        return;
      }
    }
    if (!decodeTwoDimensional()) return;
    writeRow();
  }
  // The end code belongs to the picture even if the number of rows was given. Another picture may follow.
  if (at < end && peek(24) == 0x1001) at += 24;
}

/**
 * Decodes group 3 data, in which either all rows start with an end-of-line code or none does. With codes, a
 * damaged row is replaced with the one above, and decoding continues at the next code.
 */
function decodeGroup3(k: i32, rows: i32, flags: i32): void {
  let hasCodes = false;
  let damaged = 0;
  while (rowsDone != rows && at < end) {
    const codes = skipEndsOfLine(k);
    if (codes > 1 && flags & ENDS_WITH_CODE) return;
    if (codes) hasCodes = true;
    else if (flags & ALIGNED) at = (at + 7) & ~7;
    if (at >= end) return;
    const start = at;
    if (decodeTagged(k)) {
      writeRow();
      const isWhole = !hasCodes || at >= end || rowsDone == rows || isEndOfLine();
      if (isWhole || decodeAfterDamagedCode(k)) {
        if (!isWhole) writeRow();
        damaged = 0;
        continue;
      }
      rowsDone--;
    }
    if (at >= end || ++damaged > MOST_DAMAGED) return;
    at = start;
    if (!seekEndOfLine()) return;
    repeatRow();
  }
}

function decodeTagged(k: i32): bool {
  if (k <= 0) return decodeOneDimensional();
  const tag = peek(1);
  at++;
  return tag ? decodeOneDimensional() : decodeTwoDimensional();
}

/** Decodes a row after an end-of-line code with one wrong bit. Returns false if that isn't possible. */
function decodeAfterDamagedCode(k: i32): bool {
  if (popcnt(peek(12) ^ 1) != 1) return false;
  at += 12;
  return decodeTagged(k) && (at >= end || isEndOfLine());
}

/** Skips successive end-of-line codes and returns their number. A row's tag may be between two of them. */
function skipEndsOfLine(k: i32): i32 {
  let count = 0;
  while (at < end) {
    const start = at;
    if (count && k > 0) at++;
    if (!isEndOfLine()) {
      at = start;
      break;
    }
    skipZeros();
    count++;
  }
  return count;
}

/** Whether an end-of-line code follows: at least eleven zeros and a one. Missing data counts as zeros. */
function isEndOfLine(): bool {
  return !peek(11);
}

/** Moves past the next 1 bit. */
function skipZeros(): void {
  while (at < end && !peek(24)) at += 24;
  at = min(at + clz(peek(24)) - 7, end);
}

function seekEndOfLine(): bool {
  while (at < end) {
    const bits = peek(11);
    if (!bits) return true;
    at += 11 - ctz(bits);
  }
  return false;
}

function decodeOneDimensional(): bool {
  let x = 0;
  let count = 0;
  while (x < columns) {
    const run = readRun(count & 1 ? BLACK : WHITE);
    if (run < 0) return false;
    x = min(x + run, columns);
    change(count++, x);
    // Runs without length must not overflow the row.
    if (count > columns + 2) return false;
  }
  finishRow(count);
  return true;
}

function decodeTwoDimensional(): bool {
  let x = -1;
  let count = 0;
  /** The index of the next change in the row above to the other color. */
  let next = 0;
  while (x < columns) {
    while (next > 1 && changeOf(next - 2) > x) next -= 2;
    while (changeOf(next) <= x && changeOf(next) < columns) next += 2;
    const word = load<u16>(MODE + (peek(13) << 1)) as i32;
    if (!word || at >= end) return false;
    at += word & 15;
    const mode = word >> 4;
    if (mode == PASS) x = changeOf(next + 1);
    else if (mode == HORIZONTAL) {
      const isBlack = count & 1;
      const first = readRun(isBlack ? BLACK : WHITE);
      const second = first < 0 ? -1 : readRun(isBlack ? WHITE : BLACK);
      if (second < 0) return false;
      const middle = min(max(x, 0) + first, columns);
      x = min(middle + second, columns);
      change(count++, middle);
      change(count++, x);
    } else {
      const place = min(max(changeOf(next) + mode - 3, 0), columns);
      if (place < x) return false;
      x = place;
      change(count++, x);
      next++;
    }
    if (count > columns + 2) return false;
  }
  finishRow(count);
  return true;
}

// @ts-ignore: decorator
@inline
function changeOf(index: i32): i32 {
  return load<i32>(reference + (index << 2));
}

// @ts-ignore: decorator
@inline
function change(index: i32, x: i32): void {
  store<i32>(row + (index << 2), x);
}

/** Removes all changes at the end of the row, and appends the extra entries that lookups need. */
function finishRow(count: i32): void {
  while (count && load<i32>(row + ((count - 1) << 2)) >= columns) count--;
  for (let i = 0; i < 4; i++) change(count + i, columns);
}

/** Returns the length of a run: words for multiples of 64 and one for the rest. Returns -1 if invalid. */
function readRun(table: usize): i32 {
  let run = 0;
  for (let i = 0; i < 64; i++) {
    const word = load<u16>(table + (peek(13) << 1)) as i32;
    if (!word || at >= end) return -1;
    at += word & 15;
    run += word >> 4;
    if (word >> 4 < 64) return run;
  }
  return -1;
}

/** Returns the next bits, at most 25. */
// @ts-ignore: decorator
@inline
function peek(count: i32): u32 {
  return (bswap(load<u32>(base + ((at >> 3) as usize))) << ((at & 7) as u32)) >> (32 - count);
}

function swap(): void {
  const old = reference;
  reference = row;
  row = old;
}

const GROWTH: usize = 1 << 16;

/**
 * Returns the address of the next row. If the number of rows is unknown, memory is added as needed, so
 * nothing else may be allocated meanwhile.
 */
function newRow(): usize {
  const to = output + (rowsDone as usize) * stride;
  while (to + stride > limit) limit = take(GROWTH as u32) + GROWTH;
  rowsDone++;
  return to;
}

/** Writes the decoded row, which becomes the reference of the next one. */
function writeRow(): void {
  const to = newRow();
  for (let i = 0; ; i += 2) {
    const from = load<i32>(row + (i << 2));
    if (from >= columns) break;
    const until = load<i32>(row + (i << 2), 4);
    if (until > from) blackenRun(to, from, until);
  }
  swap();
}

function blackenRun(to: usize, from: i32, until: i32): void {
  const first = to + (from >> 3);
  const last = to + ((until - 1) >> 3);
  const start: u32 = 0xff >> (from & 7);
  const finish: u32 = (0xff00 >> (((until - 1) & 7) + 1)) & 0xff;
  if (first == last) {
    store<u8>(first, load<u8>(first) | (start & finish));
    return;
  }
  store<u8>(first, load<u8>(first) | start);
  memory.fill(first + 1, 0xff, last - first - 1);
  store<u8>(last, load<u8>(last) | finish);
}

/** Writes the previous row again. */
function repeatRow(): void {
  const to = newRow();
  if (rowsDone > 1) memory.copy(to, to - stride, stride);
  else memory.fill(to, 0, stride);
}
