import { blossom } from './cubic.as';
import { direct, dirX, dirY, measureOld, old, oldLengths } from './fit-cubic.as';
import { Floats, Ints } from './growable.as';

/** Cuts the segments of an outline into pieces, so that new curves can start and end at the best places. */

/** The original segments of a subpath, eight coordinates each. `old` has their pieces. */
export const given = new Floats(1024);
/** The original segment that starts with a piece, or -1. */
export const begun = new Ints(128);
/** Whether there is a corner before a piece. */
export const corner = new Ints(128);
/** Whether the outline is horizontal or vertical where a piece starts. */
export const level = new Ints(128);
/** The angle by which a piece bends to the right, including that of the anchor before it. */
export const bends = new Floats(128);
const spare = new Floats(512);

/** Reads the segments, cut into pieces that bend by at most `pieceBend`. With 0, they stay whole. */
export function readSegments(a: StaticArray<f64>, first: i32, anchors: i32, closed: bool, pieceBend: f64): void {
  given.n = 0;
  old.n = 0;
  begun.n = 0;
  level.n = 0;
  bends.n = 0;
  const last = closed ? anchors : anchors - 1;
  for (let i = 0; i < last; i++) {
    const p = first + 6 * i;
    const q = i + 1 < anchors ? p + 6 : first;
    // A duplicate anchor would look like a corner.
    const size =
      abs(a[q] - a[p]) + abs(a[q + 1] - a[p + 1]) + abs(a[p + 4] - a[p]) + abs(a[p + 5] - a[p + 1]);
    if (size + abs(a[q + 2] - a[q]) + abs(a[q + 3] - a[q + 1]) < 1e-6) continue;
    begun.push(given.n >> 3);
    given.push8(a[p], a[p + 1], a[p + 4], a[p + 5], a[q + 2], a[q + 3], a[q], a[q + 1]);
    pushPieces(given.n - 8, pieceBend);
  }
  measureOld();
}

/** Adds an original segment to `old`, cut where it is horizontal or vertical, and where it bends a lot. */
function pushPieces(o: i32, pieceBend: f64): void {
  const g = given.a;
  measureBend(g, o);
  if (pieceBend == 0) {
    level.push(0);
    bends.push(turnedRight);
    pushPart(g, o, 0, 1);
    return;
  }
  findExtremes(g, o);
  let from: f64 = 0;
  for (let e = 0; e <= extremes; e++) {
    const to = e < extremes ? unchecked(extreme[e]) : 1;
    const pieces = max(1, Math.ceil((turned * (to - from)) / pieceBend) as i32);
    for (let k = 0; k < pieces; k++) {
      if (from > 0 || k > 0) begun.push(-1);
      level.push(from > 0 && k == 0 ? 1 : 0);
      bends.push((turnedRight * (to - from)) / pieces);
      pushPart(g, o, from + ((to - from) * k) / pieces, k + 1 < pieces ? from + ((to - from) * (k + 1)) / pieces : to);
    }
    from = to;
  }
}

function pushPart(g: StaticArray<f64>, o: i32, s: f64, t: f64): void {
  if (s == 0 && t == 1) {
    old.pushAll(g, o, o + 8);
    return;
  }
  const to = old.n;
  old.resize(to + 8);
  for (let c = 0; c < 2; c++) {
    const p0 = g[o + c];
    const p1 = g[o + 2 + c];
    const p2 = g[o + 4 + c];
    const p3 = g[o + 6 + c];
    old.a[to + c] = blossom(p0, p1, p2, p3, s, s, s);
    old.a[to + 2 + c] = blossom(p0, p1, p2, p3, s, s, t);
    old.a[to + 4 + c] = blossom(p0, p1, p2, p3, s, t, t);
    old.a[to + 6 + c] = blossom(p0, p1, p2, p3, t, t, t);
  }
}

/** The parameters where a segment is horizontal or vertical, in ascending order. */
const extreme = new StaticArray<f64>(4);
let extremes: i32 = 0;

function findExtremes(g: StaticArray<f64>, o: i32): void {
  extremes = 0;
  if (turned == 0) return;
  for (let c = 0; c < 2; c++) {
    // The slope is a quadratic.
    const d0 = g[o + 2 + c] - g[o + c];
    const d1 = g[o + 4 + c] - g[o + 2 + c];
    const d2 = g[o + 6 + c] - g[o + 4 + c];
    const a = d0 - 2 * d1 + d2;
    const b = d1 - d0;
    const root = b * b - a * d0;
    if (root < 0) continue;
    const q = -(b + (b < 0 ? -1 : 1) * Math.sqrt(root));
    if (a != 0) addExtreme(q / a);
    if (q != 0) addExtreme(d0 / q);
  }
}

function addExtreme(t: f64): void {
  if (!(t > 0.01 && t < 0.99)) return;
  let i = extremes;
  for (; i > 0 && unchecked(extreme[i - 1]) > t; i--) unchecked((extreme[i] = extreme[i - 1]));
  if (i > 0 && t - unchecked(extreme[i - 1]) < 0.01) {
    for (; i < extremes; i++) unchecked((extreme[i] = extreme[i + 1]));
    return;
  }
  unchecked((extreme[i] = t));
  extremes++;
}

/** The total angle by which the control polygon of a segment turns, and the resulting turn to the right. */
let turned: f64 = 0;
let turnedRight: f64 = 0;

function measureBend(g: StaticArray<f64>, o: i32): void {
  turned = 0;
  turnedRight = 0;
  let dx: f64 = 0;
  let dy: f64 = 0;
  for (let k = o; k < o + 6; k += 2) {
    const nx = g[k + 2] - g[k];
    const ny = g[k + 3] - g[k + 1];
    if (abs(nx) + abs(ny) < 1e-9) continue;
    if (dx != 0 || dy != 0) {
      const angle = Math.atan2(dx * ny - dy * nx, dx * nx + dy * ny);
      turned += abs(angle);
      turnedRight += angle;
    }
    dx = nx;
    dy = ny;
  }
}

function isLine(segment: i32): bool {
  const p = old.a;
  const o = segment * 8;
  return p[o] == p[o + 2] && p[o + 1] == p[o + 3] && p[o + 4] == p[o + 6] && p[o + 5] == p[o + 7];
}

/** Finds corners, whose angle has a tangent above `tangent`. With `keepsLines`, ends of lines count, too. */
export function findCorners(count: i32, closed: bool, tangent: f64, keepsLines: bool): void {
  corner.fill(count, 0);
  for (let i = 0; i < count; i++) {
    if (i == 0 && !closed) {
      unchecked((corner.a[i] = 1));
      continue;
    }
    if (unchecked(begun.a[i]) < 0) continue;
    const before = i > 0 ? i - 1 : count - 1;
    direct(i, false);
    const ax = dirX;
    const ay = dirY;
    if (abs(ax) < 0.01 || abs(ay) < 0.01) unchecked((level.a[i] = 1));
    direct(before, true);
    const turn = dirX * ay - dirY * ax;
    const ahead = dirX * ax + dirY * ay;
    const isSharp = ahead <= 0 || abs(turn) > tangent * ahead;
    // Two lines in the same direction count as one.
    const isOneLine = isLine(i) && isLine(before) && abs(turn) < 1e-6;
    if (isSharp || (keepsLines && !isOneLine && (isLine(i) || isLine(before)))) unchecked((corner.a[i] = 1));
    unchecked((bends.a[i] += Math.atan2(turn, ahead)));
  }
}

/** Returns the piece at which to start a closed outline: one with a corner before it, or else the topmost. */
export function beginning(count: i32): i32 {
  let top: i32 = 0;
  for (let i = 0; i < count; i++) {
    if (unchecked(corner.a[i])) return i;
    if (unchecked(old.a[i * 8 + 1]) < unchecked(old.a[top * 8 + 1])) top = i;
  }
  return top;
}

/** Rotates the list of pieces, so that it starts with another one. */
export function turnList(begin: i32): void {
  if (begin == 0) return;
  turnFloats(old, begin * 8);
  turnFloats(oldLengths, begin);
  turnFloats(bends, begin);
  turnInts(corner, begin);
  turnInts(begun, begin);
  turnInts(level, begin);
}

const spareInts = new Ints(128);

function turnFloats(list: Floats, begin: i32): void {
  const a = list.a;
  const rest = list.n - begin;
  spare.resize(begin);
  for (let i = 0; i < begin; i++) unchecked((spare.a[i] = a[i]));
  for (let i = 0; i < rest; i++) unchecked((a[i] = a[i + begin]));
  for (let i = 0; i < begin; i++) unchecked((a[i + rest] = spare.a[i]));
}

function turnInts(list: Ints, begin: i32): void {
  const a = list.a;
  const rest = list.n - begin;
  spareInts.resize(begin);
  for (let i = 0; i < begin; i++) unchecked((spareInts.a[i] = a[i]));
  for (let i = 0; i < rest; i++) unchecked((a[i] = a[i + begin]));
  for (let i = 0; i < begin; i++) unchecked((a[i + rest] = spareInts.a[i]));
}
