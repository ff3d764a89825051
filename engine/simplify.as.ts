import { blossom } from './cubic.as';
import { direct, dirX, dirY, fit, old, tried } from './fit-cubic.as';
import { Floats, Ints } from './growable.as';
import { input, param, shapeCount, subpathsOf } from './input.as';
import { output } from './subpaths.as';
import { countResult, startResults } from './regions.as';

/**
 * Draws the same outlines with fewer segments. Corners stay where they are; between them each new cubic replaces
 * as many old ones as it can without leaving them by more than the tolerance.
 */

/** How far one new cubic may bend in all: a quarter of a circle, as one would draw it, and a little more. */
const LARGEST_BEND: f64 = 1.7;
/** How far the pieces bend into which old segments are cut, so that new ones can meet anywhere. */
const PIECE_BEND: f64 = 0.12;

/** Whether lines stay as they are and curves are only joined where they meet. */
let joinsOnly: bool = false;

/** The segments of a subpath as they came, eight coordinates each; `old` holds them cut into pieces. */
const given = new Floats(1024);
/** For each piece: the given segment that begins with it, or -1; whether a corner stands before it; how far it bends to the right. */
const begun = new Ints(128);
const corner = new Ints(128);
const bends = new Floats(128);
const fitted = new Floats(512);
const spare = new Floats(512);

export function runSimplify(): bool {
  startResults();
  const tolerance = max(param(0, 0.1), 0);
  const tangent = param(1, 0.5);
  joinsOnly = false;
  const a = input.a;
  for (let s = 0; s < shapeCount; s++) {
    let from = subpathsOf(s);
    const subpaths = a[from - 1] as i32;
    output.push(s);
    output.push(0);
    output.push(0);
    output.push(subpaths);
    for (let k = 0; k < subpaths; k++) {
      const end = from + 2 + 6 * (a[from + 1] as i32);
      if (!simplifyPath(a, from, tolerance, tangent)) {
        for (let i = from; i < end; i++) output.push(unchecked(a[i]));
      }
      from = end;
    }
    countResult();
  }
  return true;
}

const drawn = new Floats(1024);

/**
 * Joins the many short curves that make up the result written from `back` on, wherever one does as well. Lines and
 * corners stay.
 */
export function refitResult(back: i32, tolerance: f64): void {
  joinsOnly = true;
  const first = back + 3;
  drawn.n = 0;
  for (let i = first; i < output.n; i++) drawn.push(unchecked(output.a[i]));
  output.n = first + 1;
  const a = drawn.a;
  let from: i32 = 1;
  for (let k = a[0] as i32; k > 0; k--) {
    const end = from + 2 + 6 * (a[from + 1] as i32);
    if (!simplifyPath(a, from, tolerance, 0.05)) {
      for (let i = from; i < end; i++) output.push(unchecked(a[i]));
    }
    from = end;
  }
}

/** Writes a subpath with fewer anchors; false when it has none to spare. */
function simplifyPath(a: Float64Array, from: i32, tolerance: f64, tangent: f64): bool {
  const closed = a[from] != 0;
  const anchors = a[from + 1] as i32;
  if (anchors < 3) return false;
  readSegments(a, from + 2, anchors, closed);
  if (given.n < 16) return false;
  const count = old.n >> 3;
  findCorners(count, closed, tangent);
  if (closed) turnList(beginning(count));
  fitted.n = 0;
  let i: i32 = 0;
  while (i < count) {
    let end = i + 1;
    while (end < count && !unchecked(corner.a[end])) end++;
    fitRun(i, end, closed && end - i == count, tolerance);
    i = end;
  }
  if (fitted.n >> 3 >= (closed ? anchors : anchors - 1)) return false;
  writeFitted(closed);
  return true;
}

function readSegments(a: Float64Array, first: i32, anchors: i32, closed: bool): void {
  given.n = 0;
  old.n = 0;
  begun.n = 0;
  bends.n = 0;
  const last = closed ? anchors : anchors - 1;
  for (let i = 0; i < last; i++) {
    const p = first + 6 * i;
    const q = i + 1 < anchors ? p + 6 : first;
    // An anchor that was set twice would pass for a corner.
    const size =
      abs(a[q] - a[p]) + abs(a[q + 1] - a[p + 1]) + abs(a[p + 4] - a[p]) + abs(a[p + 5] - a[p + 1]);
    if (size + abs(a[q + 2] - a[q]) + abs(a[q + 3] - a[q + 1]) < 1e-6) continue;
    begun.push(given.n >> 3);
    given.push8(a[p], a[p + 1], a[p + 4], a[p + 5], a[q + 2], a[q + 3], a[q], a[q + 1]);
    pushPieces(given.n - 8);
  }
}

/** Adds a given segment to `old`, cut where it bends much. */
function pushPieces(o: i32): void {
  const g = given.a;
  measureBend(g, o);
  const pieces: i32 = joinsOnly ? 1 : max(1, min(64, Math.ceil(turned / PIECE_BEND) as i32));
  for (let k = 0; k < pieces; k++) {
    if (k > 0) begun.push(-1);
    bends.push(turnedRight / pieces);
    if (pieces == 1) {
      for (let c = 0; c < 8; c++) old.push(unchecked(g[o + c]));
      return;
    }
    const s = (k as f64) / pieces;
    const t = ((k + 1) as f64) / pieces;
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
}

/** By how much the control polygon of a segment turns in all, and to which side in the end. */
let turned: f64 = 0;
let turnedRight: f64 = 0;

function measureBend(g: Float64Array, o: i32): void {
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

function findCorners(count: i32, closed: bool, tangent: f64): void {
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
    direct(before, true);
    const turn = dirX * ay - dirY * ax;
    const ahead = dirX * ax + dirY * ay;
    const isSharp = ahead <= 0 || abs(turn) > tangent * ahead;
    if (isSharp || (joinsOnly && (isLine(i) || isLine(before)))) unchecked((corner.a[i] = 1));
    unchecked((bends.a[i] += Math.atan2(turn, ahead)));
  }
}

/** The piece at which a closed outline is taken up: one with a corner before it, else the one at the top. */
function beginning(count: i32): i32 {
  let top: i32 = 0;
  for (let i = 0; i < count; i++) {
    if (unchecked(corner.a[i])) return i;
    if (unchecked(old.a[i * 8 + 1]) < unchecked(old.a[top * 8 + 1])) top = i;
  }
  return joinsOnly ? 0 : top;
}

/** Makes the list of pieces begin at another one. */
function turnList(begin: i32): void {
  if (begin == 0) return;
  const count = old.n >> 3;
  spare.n = 0;
  for (let i = 0; i < old.n; i++) spare.push(unchecked(old.a[(i + begin * 8) % old.n]));
  for (let i = 0; i < old.n; i++) unchecked((old.a[i] = spare.a[i]));
  spare.n = 0;
  for (let i = 0; i < count; i++) {
    const from = (i + begin) % count;
    spare.push(unchecked(bends.a[from]));
    spare.push(unchecked(corner.a[from]) as f64);
    spare.push(unchecked(begun.a[from]) as f64);
  }
  for (let i = 0; i < count; i++) {
    unchecked((bends.a[i] = spare.a[i * 3]));
    unchecked((corner.a[i] = spare.a[i * 3 + 1] as i32));
    unchecked((begun.a[i] = spare.a[i * 3 + 2] as i32));
  }
}

/**
 * Draws the pieces between two corners anew. Once it is known how many curves that takes, they share the bends evenly,
 * as in a circle of four. Where it takes as many as were given, those stay.
 */
function fitRun(from: i32, end: i32, isLoop: bool, tolerance: f64): void {
  const start = fitted.n;
  fitPieces(from, end, isLoop, tolerance, LARGEST_BEND, false);
  if (joinsOnly) return;
  const enough = fitted.n;
  let segments: i32 = 0;
  let bend: f64 = 0;
  for (let i = from; i < end; i++) {
    if (unchecked(begun.a[i]) >= 0) segments++;
    bend += unchecked(bends.a[i]);
  }
  if ((enough - start) >> 3 >= segments) {
    fitted.n = start;
    for (let i = from; i < end; i++) {
      const o = unchecked(begun.a[i]) * 8;
      if (o >= 0) for (let k = 0; k < 8; k++) fitted.push(unchecked(given.a[o + k]));
    }
    return;
  }
  let low = abs(bend) / (((enough - start) >> 3) as f64);
  let high: f64 = LARGEST_BEND;
  for (let round = 0; round < 6 && enough - start > 8; round++) {
    const middle = (low + high) / 2;
    fitted.n = start;
    fitPieces(from, end, isLoop, tolerance, middle, false);
    if (fitted.n > enough) low = middle;
    else high = middle;
  }
  fitted.n = start;
  fitPieces(from, end, isLoop, tolerance, high, true);
}

/** Replaces as many pieces as one curve can, one stretch after the other. */
function fitPieces(
  from: i32,
  end: i32,
  isLoop: bool,
  tolerance: f64,
  largestBend: f64,
  isThorough: bool,
): void {
  let i = from;
  while (i < end) {
    // Never a whole closed outline.
    const most = mostFrom(i, isLoop ? min(end, i + end - from - 1) : end, largestBend);
    const count = longestFit(i, most, tolerance);
    if (isThorough && count > 1 && fit(i, count, tolerance, true)) keepTried();
    for (let k = 0; k < 8; k++) fitted.push(unchecked(best[k]));
    i += count;
  }
}

/** How many pieces from i on could be one curve at most. */
function mostFrom(i: i32, end: i32, largestBend: f64): i32 {
  let most: i32 = 1;
  let bend: f64 = unchecked(bends.a[i]);
  // The curve may swing to and fro, but its directions have to lie within the limit.
  let left = min(0, bend);
  let right = max(0, bend);
  while (i + most < end) {
    bend += unchecked(bends.a[i + most]);
    left = min(left, bend);
    right = max(right, bend);
    if (right - left > largestBend) break;
    most++;
  }
  return most;
}

/** The cubic for the longest stretch found so far. */
const best = new Float64Array(8);

function keepTried(): void {
  for (let k = 0; k < 8; k++) unchecked((best[k] = tried[k]));
}

/** Finds how many pieces from i on one cubic can replace, by doubling and then halving; leaves it in `best`. */
function longestFit(i: i32, most: i32, tolerance: f64): i32 {
  for (let k = 0; k < 8; k++) unchecked((best[k] = old.a[i * 8 + k]));
  let good: i32 = 1;
  let bad: i32 = most + 1;
  let next: i32 = 2;
  while (next < bad) {
    if (fit(i, next, tolerance, false)) {
      keepTried();
      good = next;
      next = bad > most ? min(next * 2, most) : (good + bad) >> 1;
      if (next == good) break;
    } else {
      bad = next;
      next = (good + bad) >> 1;
      if (next == good) break;
    }
  }
  return good;
}

/** Writes the subpath that the fitted curves make. */
function writeFitted(closed: bool): void {
  const f = fitted.a;
  const kept = fitted.n >> 3;
  const written = closed ? kept : kept + 1;
  output.push(closed ? 1 : 0);
  output.push(written);
  for (let k = 0; k < written; k++) {
    const o = k < kept ? k * 8 : kept * 8 - 2;
    const before = k > 0 ? k * 8 - 4 : closed ? kept * 8 - 4 : 0;
    const after = k < kept ? k * 8 + 2 : kept * 8 - 2;
    output.push(f[o]);
    output.push(f[o + 1]);
    output.push(f[before]);
    output.push(f[before + 1]);
    output.push(f[after]);
    output.push(f[after + 1]);
  }
}
