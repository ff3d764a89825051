import { at, blossom } from './cubic.as';
import { Floats, Ints } from './growable.as';

/**
 * The outlines of one run: a table of cubic segments, each owned by a shape, and a table of their pieces,
 * which are monotonic in x and y. So the bounding box of a piece is that of its ends, a piece can't cross
 * itself, and its position relative to others follows from comparing numbers.
 */

/** Eight coordinates per segment, exactly as in the input. A straight line has its handles at its ends. */
export const segPoints = new Floats(8192);
export const segShape = new Ints(1024);
export const segLine = new Ints(1024);

/** Eight coordinates per piece. A straight one has its handles at the thirds, so that t is linear. */
export const piecePoints = new Floats(16384);
export const pieceSegment = new Ints(2048);
/** The parameter range of a piece on its segment: from, to. */
export const pieceRange = new Floats(4096);
/** The bounding box of each piece: left, top, right, bottom. */
export const pieceBoxes = new Floats(8192);
/** 1 if y increases with x, -1 if it decreases, and 0 for a horizontal or vertical line. */
export const pieceWay = new Ints(2048);

export const FILLED = 1;
export const EVENODD = 2;
export const STRING = 4;

/** The flags of each shape, and the key that groups it with others. */
export const shapeFlags = new Ints(64);
export const shapeKey = new Ints(64);

export function clearSegments(): void {
  segPoints.n = 0;
  segShape.n = 0;
  segLine.n = 0;
  shapeFlags.n = 0;
  shapeKey.n = 0;
}

/** Reserves room for all expected segments, which avoids growing the lists step by step. */
export function expectSegments(count: i32): void {
  segPoints.reserve(count * 8);
  segShape.reserve(count);
  segLine.reserve(count);
}

export function addShape(flags: i32, key: i32): i32 {
  shapeFlags.push(flags);
  shapeKey.push(key);
  return shapeFlags.n - 1;
}

/** Adds a segment to a shape, unless it has no length. */
export function addSegment(
  shape: i32,
  x0: f64,
  y0: f64,
  x1: f64,
  y1: f64,
  x2: f64,
  y2: f64,
  x3: f64,
  y3: f64,
): void {
  const straight = x1 == x0 && y1 == y0 && x2 == x3 && y2 == y3;
  if (straight && x0 == x3 && y0 == y3) return;
  segPoints.push8(x0, y0, x1, y1, x2, y2, x3, y3);
  segShape.push(shape);
  segLine.push(straight ? 1 : 0);
}

export function addLine(shape: i32, x0: f64, y0: f64, x3: f64, y3: f64): void {
  addSegment(shape, x0, y0, x0, y0, x3, y3, x3, y3);
}

const splits = new StaticArray<f64>(6);
let splitCount: i32 = 0;

/**
 * How far each point is moved before the computation, depending only on its position. 0 unless an earlier
 * attempt failed: the movement separates what nearly coincided. Results still use the original points.
 */
let shaking: f64 = 0;

export function setShaking(distance: f64): void {
  shaking = distance;
}

function shakeX(x: f64, y: f64): f64 {
  return shaking * Math.sin(x * 12.9898 + y * 78.233);
}

function shakeY(x: f64, y: f64): f64 {
  return shaking * Math.sin(x * 39.3467 + y * 11.135 + 1);
}

/** Cuts every segment where it turns back in x or y. */
export function buildPieces(): void {
  piecePoints.n = 0;
  pieceSegment.n = 0;
  pieceRange.n = 0;
  pieceWay.n = 0;
  pieceBoxes.n = 0;
  const expected = segShape.n + (segShape.n >> 3);
  piecePoints.reserve(expected * 8);
  pieceSegment.reserve(expected);
  pieceRange.reserve(expected * 2);
  pieceWay.reserve(expected);
  pieceBoxes.reserve(expected * 4);
  for (let s = 0; s < segShape.n; s++) {
    const p = segPoints.a;
    const o = s * 8;
    let x0 = unchecked(p[o]);
    let y0 = unchecked(p[o + 1]);
    let x3 = unchecked(p[o + 6]);
    let y3 = unchecked(p[o + 7]);
    let sx0: f64 = 0;
    let sy0: f64 = 0;
    let sx3: f64 = 0;
    let sy3: f64 = 0;
    if (shaking > 0) {
      sx0 = shakeX(x0, y0);
      sy0 = shakeY(x0, y0);
      sx3 = shakeX(x3, y3);
      sy3 = shakeY(x3, y3);
      x0 += sx0;
      y0 += sy0;
      x3 += sx3;
      y3 += sy3;
    }
    if (unchecked(segLine.a[s])) {
      const dx = (x3 - x0) / 3;
      const dy = (y3 - y0) / 3;
      pushPiece(s, 0, 1, x0, y0, x0 + dx, y0 + dy, x3 - dx, y3 - dy, x3, y3);
      continue;
    }
    const x1 = unchecked(p[o + 2]) + sx0;
    const y1 = unchecked(p[o + 3]) + sy0;
    const x2 = unchecked(p[o + 4]) + sx3;
    const y2 = unchecked(p[o + 5]) + sy3;
    splitCount = 0;
    findTurns(x0, x1, x2, x3);
    findTurns(y0, y1, y2, y3);
    if (splitCount == 0) {
      pushPiece(s, 0, 1, x0, y0, x1, y1, x2, y2, x3, y3);
      continue;
    }
    sortSplits();
    let from: f64 = 0;
    for (let k = 0; k <= splitCount; k++) {
      const to: f64 = k < splitCount ? unchecked(splits[k]) : 1;
      if (to - from < 1e-9) continue;
      pushPiece(
        s,
        from,
        to,
        from == 0 ? x0 : at(x0, x1, x2, x3, from),
        from == 0 ? y0 : at(y0, y1, y2, y3, from),
        blossom(x0, x1, x2, x3, from, from, to),
        blossom(y0, y1, y2, y3, from, from, to),
        blossom(x0, x1, x2, x3, from, to, to),
        blossom(y0, y1, y2, y3, from, to, to),
        to == 1 ? x3 : at(x0, x1, x2, x3, to),
        to == 1 ? y3 : at(y0, y1, y2, y3, to),
      );
      from = to;
    }
  }
}

function pushPiece(
  segment: i32,
  from: f64,
  to: f64,
  x0: f64,
  y0: f64,
  x1: f64,
  y1: f64,
  x2: f64,
  y2: f64,
  x3: f64,
  y3: f64,
): void {
  const dx = x3 - x0;
  const dy = y3 - y0;
  piecePoints.push8(x0, y0, x1, y1, x2, y2, x3, y3);
  pieceSegment.push(segment);
  pieceRange.push(from);
  pieceRange.push(to);
  pieceWay.push(dx == 0 || dy == 0 ? 0 : dx > 0 == dy > 0 ? 1 : -1);
  pieceBoxes.push4(dx < 0 ? x3 : x0, dy < 0 ? y3 : y0, dx < 0 ? x0 : x3, dy < 0 ? y0 : y3);
}

/** Finds the parameters inside the segment where one coordinate turns back. */
function findTurns(p0: f64, p1: f64, p2: f64, p3: f64): void {
  const a = p3 - 3 * p2 + 3 * p1 - p0;
  const b = 2 * (p2 - 2 * p1 + p0);
  const c = p1 - p0;
  const size = abs(a) + abs(b) + abs(c);
  if (size == 0) return;
  if (abs(a) <= 1e-14 * size) {
    if (b != 0) keepTurn(-c / b);
    return;
  }
  const d = b * b - 4 * a * c;
  if (d <= 0) return;
  const q = -0.5 * (b + (b < 0 ? -Math.sqrt(d) : Math.sqrt(d)));
  keepTurn(q / a);
  if (q != 0) keepTurn(c / q);
}

function keepTurn(t: f64): void {
  if (t > 1e-7 && t < 1 - 1e-7) unchecked((splits[splitCount++] = t));
}

function sortSplits(): void {
  for (let i = 1; i < splitCount; i++) {
    const t = unchecked(splits[i]);
    let k = i - 1;
    while (k >= 0 && unchecked(splits[k]) > t) {
      unchecked((splits[k + 1] = splits[k]));
      k--;
    }
    unchecked((splits[k + 1] = t));
  }
}
