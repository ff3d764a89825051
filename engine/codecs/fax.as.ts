import { BLACK, HORIZONTAL, MODE, PASS, WHITE } from './fax-codes.as';
import { mark, release, take } from './memory.as';

/**
 * Fax codes of groups 3 and 4. A row is held as the places where its color changes, the first one to black, with the
 * row's width a few times at its end.
 */
let row: usize = 0;
let reference: usize = 0;
let columns: i32 = 0;

/** In bits; the data are followed by some zeros. */
let at: i64 = 0;
let end: i64 = 0;
let base: usize = 0;

/** After so many damaged rows one after the other the rest isn't worth reading. */
const MOST_DAMAGED = 100;

export const ALIGNED = 1;
export const ENDS_WITH_CODE = 2;

/** Where the rows go, the bytes of each, and where that memory ends. */
let output: usize = 0;
let stride: usize = 0;
let limit: usize = 0;
let rowsDone: i32 = 0;

/** Where the rows of the last picture begin. */
export function faxRows(): usize {
  return output;
}

/** How many bytes it took. */
export function faxConsumed(): u32 {
  return min((at + 7) >> 3, end >> 3) as u32;
}

/**
 * Decodes rows of `width` pixels, 1 for black, and answers how many there were: at most `rows`, unless that is below
 * zero. `k` is below zero for group 4, zero for group 3 with one dimension, above zero for rows that choose. The rows go
 * to white memory at `to`; without it they take their own.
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
  // It belongs to the picture, also where the rows were counted: another one may follow.
  if (at < end && peek(24) == 0x1001) at += 24;
}

/**
 * Rows begin with an end-of-line code, or none does. With them, a damaged row is replaced by the one above, and reading
 * goes on at the next code.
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

/** Whether there is an end-of-line code with one wrong bit, and a whole row behind it. */
function decodeAfterDamagedCode(k: i32): bool {
  if (popcnt(peek(12) ^ 1) != 1) return false;
  at += 12;
  return decodeTagged(k) && (at >= end || isEndOfLine());
}

/** Skips the codes that follow each other, and answers how many. Between two of them may be the tag of a row. */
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

/** Eleven zeros or more, and a one. What follows the data counts as zeros. */
function isEndOfLine(): bool {
  return !peek(11);
}

/** Goes behind the next bit that is set. */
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
    // Runs of no length may not fill more than the row has room for.
    if (count > columns + 2) return false;
  }
  finishRow(count);
  return true;
}

function decodeTwoDimensional(): bool {
  let x = -1;
  let count = 0;
  /** Which change of the row above is the next one to the other color. */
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

/** Takes off the changes at the end, of which there may be several, and puts as many there as anybody looks for. */
function finishRow(count: i32): void {
  while (count && load<i32>(row + ((count - 1) << 2)) >= columns) count--;
  for (let i = 0; i < 4; i++) change(count + i, columns);
}

/** The length of a run, or -1: words for multiples of 64, and one for the rest. */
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

/** The next bits, 25 at most. */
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

/** Where the next row goes. Rows of an unknown number follow each other in memory that nothing else takes. */
function newRow(): usize {
  const to = output + (rowsDone as usize) * stride;
  while (to + stride > limit) limit = take(GROWTH as u32) + GROWTH;
  rowsDone++;
  return to;
}

/** Writes the row that was read, which becomes the reference of the next one. */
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

/** Writes what the last row has once more. */
function repeatRow(): void {
  const to = newRow();
  if (rowsDone > 1) memory.copy(to, to - stride, stride);
  else memory.fill(to, 0, stride);
}
