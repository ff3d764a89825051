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
/** The same for outlines that come in short segments already. */
const LARGE_PIECE_BEND: f64 = 0.2;

/** Whether lines stay as they are. */
let keepsLines: bool = false;
/** Whether curves are made as even and as near as they can be: large outlines are made in the middle of a drag. */
let isCareful: bool = true;
/** Up to so many pieces a result gets all care. */
const SMALL = 300;

/** The segments of a subpath as they came, eight coordinates each; `old` holds them cut into pieces. */
const given = new Floats(1024);
/** For each piece: the given segment that begins with it, or -1; whether a corner stands before it; how far it bends to the right. */
const begun = new Ints(128);
const corner = new Ints(128);
const level = new Ints(128);
const bends = new Floats(128);
const fitted = new Floats(512);
const spare = new Floats(512);

export function runSimplify(): bool {
  startResults();
  const tolerance = max(param(0, 0.1), 0);
  const tangent = param(1, 0.5);
  keepsLines = false;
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
  keepsLines = true;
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
  isCareful = !keepsLines || count <= SMALL;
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
  level.n = 0;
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

/** Adds a given segment to `old`, cut where it runs level or upright and where it bends much. */
function pushPieces(o: i32): void {
  const g = given.a;
  const pieceBend = keepsLines ? LARGE_PIECE_BEND : PIECE_BEND;
  measureBend(g, o);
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

function pushPart(g: Float64Array, o: i32, s: f64, t: f64): void {
  if (s == 0 && t == 1) {
    for (let c = 0; c < 8; c++) old.push(unchecked(g[o + c]));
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

/** Where a segment runs level or upright, in ascending order. */
const extreme = new Float64Array(4);
let extremes: i32 = 0;

function findExtremes(g: Float64Array, o: i32): void {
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
    if (abs(ax) < 0.01 || abs(ay) < 0.01) unchecked((level.a[i] = 1));
    direct(before, true);
    const turn = dirX * ay - dirY * ax;
    const ahead = dirX * ax + dirY * ay;
    const isSharp = ahead <= 0 || abs(turn) > tangent * ahead;
    if (isSharp || (keepsLines && (isLine(i) || isLine(before)))) unchecked((corner.a[i] = 1));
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
  return top;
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
    spare.push(unchecked(level.a[from]) as f64);
  }
  for (let i = 0; i < count; i++) {
    unchecked((bends.a[i] = spare.a[i * 4]));
    unchecked((corner.a[i] = spare.a[i * 4 + 1] as i32));
    unchecked((begun.a[i] = spare.a[i * 4 + 2] as i32));
    unchecked((level.a[i] = spare.a[i * 4 + 3] as i32));
  }
}

/**
 * Draws the pieces between two corners anew: with anchors where the outline runs level or upright, as one would set them,
 * unless that takes more of them. Where it takes as many as were given, those stay.
 */
function fitRun(from: i32, end: i32, isLoop: bool, tolerance: f64): void {
  const start = fitted.n;
  let segments: i32 = 0;
  for (let i = from; i < end; i++) if (unchecked(begun.a[i]) >= 0) segments++;
  const free = countPieces(from, end, isLoop, tolerance, LARGEST_BEND);
  let upright: i32 = 0;
  counts.n = 0;
  for (let i = from; i < end; i = nextLevel(i, end)) {
    counts.push(countPieces(i, nextLevel(i, end), false, tolerance, LARGEST_BEND));
    upright += unchecked(counts.a[counts.n - 1]);
  }
  // Of a stroke's sides even the ends of an ellipse should be alike.
  const isUpright = upright * 3 <= free * (keepsLines ? 4 : 3);
  if ((isUpright ? upright : free) >= segments) {
    for (let i = from; i < end; i++) {
      const o = unchecked(begun.a[i]) * 8;
      if (o >= 0) for (let k = 0; k < 8; k++) fitted.push(unchecked(given.a[o + k]));
    }
  } else if (isUpright) {
    let k: i32 = 0;
    for (let i = from; i < end; i = nextLevel(i, end)) {
      fitEvenly(i, nextLevel(i, end), false, tolerance, unchecked(counts.a[k++]));
    }
  } else fitEvenly(from, end, isLoop, tolerance, free);
}

/** How many curves each stretch takes between two places where the outline runs level or upright. */
const counts = new Ints(64);

/** The next piece that begins where the outline runs level or upright. */
function nextLevel(i: i32, end: i32): i32 {
  let next = i + 1;
  while (next < end && !unchecked(level.a[next])) next++;
  return next;
}

/** Replaces pieces by `count` curves, which is as few as it takes, and lets those share the bends evenly. */
function fitEvenly(from: i32, end: i32, isLoop: bool, tolerance: f64, count: i32): void {
  let limit: f64 = LARGEST_BEND;
  if (count > 1 && isCareful) {
    let bend: f64 = 0;
    for (let i = from; i < end; i++) bend += unchecked(bends.a[i]);
    let low = abs(bend) / (count as f64);
    for (let next = low * 1.05; limit - low > 0.1; next = (low + limit) / 2) {
      if (countPieces(from, end, isLoop, tolerance, next) > count) low = next;
      else limit = next;
    }
  }
  fitPieces(from, end, isLoop, tolerance, limit, isCareful);
}

function countPieces(from: i32, end: i32, isLoop: bool, tolerance: f64, largestBend: f64): i32 {
  const start = fitted.n;
  fitPieces(from, end, isLoop, tolerance, largestBend, false);
  const count = (fitted.n - start) >> 3;
  fitted.n = start;
  return count;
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
    i += longestFit(i, most, tolerance, isThorough);
    for (let k = 0; k < 8; k++) fitted.push(unchecked(best[k]));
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

/** Finds how many pieces from i on one cubic can replace, by halving; leaves it in `best`. */
function longestFit(i: i32, most: i32, tolerance: f64, isThorough: bool): i32 {
  for (let k = 0; k < 8; k++) unchecked((best[k] = old.a[i * 8 + k]));
  let good: i32 = 1;
  let bad = most + 1;
  // Mostly as many fit as may be tried.
  let next = most;
  while (next > good) {
    if (fit(i, next, tolerance, isThorough)) {
      keepTried();
      good = next;
    } else bad = next;
    next = (good + bad) >> 1;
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
