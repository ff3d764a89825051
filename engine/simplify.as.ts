import { direct, dirX, dirY, fit, old, setRejoining, tried } from './fit-cubic.as';
import { Floats, Ints } from './growable.as';
import { beginning, begun, bends, corner, findCorners, given, level, readSegments, turnList } from './pieces.as';
import { input, param, shapeCount, subpathsOf } from './input.as';
import { output } from './subpaths.as';
import { countResult, startResults } from './regions.as';

/**
 * Redraws outlines with fewer segments. Corners keep their places. Between them, each new cubic replaces as
 * many old ones as possible within the tolerance.
 */

/** The maximum angle by which a new cubic may bend: slightly more than a quarter of a circle. */
const LARGEST_BEND: f64 = 1.7;
/** The tolerance for parts of a single curve, which is restored when an anchor between them is removed. */
const EXACT: f64 = 1e-4;

/** The current task. */
let task: i32 = 0;
/** Removes anchors that only split a curve. */
const REJOIN = 0;
/** Redraws an outline. */
const REDRAW = 1;
/** Redraws a result of the engine, which has many short segments. Lines are kept. */
const TIDY = 2;
/** For each task, how far the pieces bend into which segments are cut. New curves can meet between them. */
const PIECE_BEND: f64[] = [0, 0.12, 0.2];

/** Whether to make curves as even and precise as possible. Large outlines go without, to keep drags fast. */
let isCareful: bool = true;
/** The maximum number of pieces in a result that gets this treatment. */
const SMALL = 300;

const fitted = new Floats(512);

export function runSimplify(): bool {
  startResults();
  const tolerance = max(param(0, 0.1), 0);
  const tangent = param(1, 0.5);
  const a = input.a;
  for (let s = 0; s < shapeCount; s++) {
    let from = subpathsOf(s);
    const subpaths = a[from - 1] as i32;
    output.push(s);
    output.push(0);
    output.push(0);
    output.push(subpaths);
    for (let k = 0; k < subpaths; k++) {
      const back = output.n;
      task = REJOIN;
      writeSimplified(a, from, min(tolerance, EXACT), tangent);
      task = REDRAW;
      drawn.n = 0;
      drawn.pushAll(output.a, back, output.n);
      output.n = back;
      writeSimplified(drawn.a, 0, tolerance, tangent);
      from += 2 + 6 * (a[from + 1] as i32);
    }
    countResult();
  }
  return true;
}

const drawn = new Floats(1024);

/** Joins short curves in the result written from `back` on, where possible. Lines and corners are kept. */
export function refitResult(back: i32, tolerance: f64): void {
  task = TIDY;
  const first = back + 3;
  drawn.n = 0;
  drawn.pushAll(output.a, first, output.n);
  output.n = first + 1;
  const a = drawn.a;
  let from: i32 = 1;
  for (let k = a[0] as i32; k > 0; k--) {
    writeSimplified(a, from, tolerance, 0.05);
    from += 2 + 6 * (a[from + 1] as i32);
  }
}

/** Writes a subpath with fewer anchors, or unchanged if none can be removed. */
function writeSimplified(a: StaticArray<f64>, from: i32, tolerance: f64, tangent: f64): void {
  setRejoining(task == REJOIN);
  if (simplifyPath(a, from, tolerance, tangent)) return;
  output.pushAll(a, from, from + 2 + 6 * (a[from + 1] as i32));
}

/** Writes a subpath with fewer anchors. Returns false if none can be removed. */
function simplifyPath(a: StaticArray<f64>, from: i32, tolerance: f64, tangent: f64): bool {
  const closed = a[from] != 0;
  const anchors = a[from + 1] as i32;
  if (anchors < 3) return false;
  readSegments(a, from + 2, anchors, closed, unchecked(PIECE_BEND[task]));
  if (given.n < 16) return false;
  const count = old.n >> 3;
  isCareful = task != TIDY || count <= SMALL;
  findCorners(count, closed, tangent, task == TIDY);
  fitted.n = 0;
  forgetFits(count);
  if (closed) {
    beginAt(beginning(count), count);
    if (!unchecked(corner.a[0]) && isCareful) saveLastCurve(count, tolerance);
  }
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

/** The last curve around a smooth outline is often short. Starting a little later can save it. */
function saveLastCurve(count: i32, tolerance: f64): void {
  const curves = countPieces(0, count, true, tolerance, LARGEST_BEND);
  let later: i32 = 0;
  for (let round = 0; round < 3; round++) {
    const step = longestFit(0, mostFrom(0, count - 1, LARGEST_BEND), tolerance);
    beginAt(step, count);
    later += step;
    if (countPieces(0, count, true, tolerance, LARGEST_BEND) < curves) return;
  }
  beginAt((count * 3 - later) % count, count);
}

/**
 * Redraws the pieces between two corners. Places anchors where the outline is horizontal or vertical, as
 * people do, unless that takes many more of them. If no anchor is saved, the original segments are kept.
 */
function fitRun(from: i32, end: i32, isLoop: bool, tolerance: f64): void {
  const start = fitted.n;
  let segments: i32 = 0;
  for (let i = from; i < end; i++) if (unchecked(begun.a[i]) >= 0) segments++;
  if (countBends(from, end) >= segments) {
    keepGiven(from, end);
    return;
  }
  const free = countPieces(from, end, isLoop, tolerance, LARGEST_BEND);
  thinLevels(from, end, tolerance);
  let upright: i32 = 0;
  counts.n = 0;
  for (let i = from; i < end; i = nextLevel(i, end)) {
    counts.push(countPieces(i, nextLevel(i, end), false, tolerance, LARGEST_BEND));
    upright += unchecked(counts.a[counts.n - 1]);
  }
  // Users expect anchors there, even if fewer would do elsewhere, especially on round shapes.
  const isUpright = upright * 3 <= free * (task == REJOIN ? 3 : isLoop ? 6 : 5);
  if ((isUpright ? upright : free) >= segments) keepGiven(from, end);
  else if (isUpright) {
    let k: i32 = 0;
    for (let i = from; i < end; i = nextLevel(i, end)) {
      fitEvenly(i, nextLevel(i, end), false, tolerance, unchecked(counts.a[k++]));
    }
  } else fitEvenly(from, end, isLoop, tolerance, free);
}

function keepGiven(from: i32, end: i32): void {
  for (let i = from; i < end; i++) {
    const o = unchecked(begun.a[i]) * 8;
    if (o >= 0) fitted.pushAll(given.a, o, o + 8);
  }
}

/** Returns the minimum number of curves, given the maximum bend of each. */
function countBends(from: i32, end: i32): i32 {
  let count: i32 = 0;
  for (let i = from; i < end; i += mostFrom(i, end, LARGEST_BEND)) count++;
  return count;
}

/** Keeps only the best one of several adjacent places that are all nearly horizontal or vertical. */
function thinLevels(from: i32, end: i32, tolerance: f64): void {
  let before = from;
  let next = end;
  for (let i = nextLevel(from, end); i < end; i = next) {
    next = nextLevel(i, end);
    const isWorse =
      (isFlat(before, i) && (before == from || slantAt(before) <= slantAt(i))) ||
      (isFlat(i, next) && (next == end || slantAt(next) < slantAt(i)));
    if (
      isWorse &&
      countPieces(before, next, false, tolerance, LARGEST_BEND) <=
        max(
          countPieces(before, i, false, tolerance, LARGEST_BEND),
          countPieces(i, next, false, tolerance, LARGEST_BEND),
        )
    ) {
      unchecked((level.a[i] = 0));
    } else before = i;
  }
}

function isFlat(from: i32, end: i32): bool {
  let bend: f64 = 0;
  for (let i = from; i < end; i++) bend += abs(unchecked(bends.a[i]));
  return bend < 0.05;
}

/** Returns the slant against horizontal or vertical where a piece starts. Prefers original anchors. */
function slantAt(piece: i32): f64 {
  direct(piece, false);
  return min(abs(dirX), abs(dirY)) + (unchecked(begun.a[piece]) < 0 ? 0.001 : 0);
}

/** The number of curves in each stretch between two places where the outline is horizontal or vertical. */
const counts = new Ints(64);

/** Returns the next piece that starts where the outline is horizontal or vertical. */
function nextLevel(i: i32, end: i32): i32 {
  let next = i + 1;
  while (next < end && !unchecked(level.a[next])) next++;
  return next;
}

/** Replaces pieces with `count` curves, which is the minimum, and distributes the bends evenly among them. */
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
  for (let i = from; i < end; ) {
    const reach = reachFrom(i, from, end, isLoop, tolerance, limit);
    // Improving a sufficient curve can make it exceed the tolerance again. If so, the first result is used.
    if (reach > 1 && !fit(i, reach, tolerance, isCareful)) fit(i, reach, tolerance, false);
    if (reach > 1) fitted.pushAll(tried, 0, 8);
    else fitted.pushAll(old.a, i * 8, i * 8 + 8);
    i += reach;
  }
}

/** Returns the number of curves needed if each one replaces as many pieces as possible. */
function countPieces(from: i32, end: i32, isLoop: bool, tolerance: f64, largestBend: f64): i32 {
  let count: i32 = 0;
  for (let i = from; i < end; count++) i += reachFrom(i, from, end, isLoop, tolerance, largestBend);
  return count;
}

/** Returns the number of pieces that the next curve can replace, but never a whole closed outline. */
function reachFrom(i: i32, from: i32, end: i32, isLoop: bool, tolerance: f64, largestBend: f64): i32 {
  return longestFit(i, mostFrom(i, isLoop ? min(end, i + end - from - 1) : end, largestBend), tolerance);
}

/** Returns the maximum number of pieces from i on that a single curve could replace. */
function mostFrom(i: i32, end: i32, largestBend: f64): i32 {
  let most: i32 = 1;
  let bend: f64 = unchecked(bends.a[i]);
  // The curve may turn back and forth, but the range of its directions is limited.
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

/**
 * Caches whether one curve fits the pieces from each one on, since the same ranges are checked repeatedly: 1
 * for yes, 2 for no, 0 for unknown.
 */
const answers = new Ints(1024);
const MOST_KEPT = 32;
/** The original index of the piece with which the list starts now. */
let turnedBy: i32 = 0;

function forgetFits(count: i32): void {
  answers.fill(count * MOST_KEPT, 0);
  turnedBy = 0;
}

/** Starts the outline at a later piece. */
function beginAt(piece: i32, count: i32): void {
  turnList(piece);
  turnedBy = (turnedBy + piece) % count;
}

function fits(i: i32, pieces: i32, tolerance: f64): bool {
  if (pieces >= MOST_KEPT) return fit(i, pieces, tolerance, false);
  const place = ((i + turnedBy) % (old.n >> 3)) * MOST_KEPT + pieces;
  if (unchecked(answers.a[place]) == 0) unchecked((answers.a[place] = fit(i, pieces, tolerance, false) ? 1 : 2));
  return unchecked(answers.a[place]) == 1;
}

/** Finds by halving how many pieces from i on one cubic can replace. */
function longestFit(i: i32, most: i32, tolerance: f64): i32 {
  let good: i32 = 1;
  // Most anchors aren't in the middle of a single curve.
  if (task == REJOIN && most > 1 && !fits(i, 2, tolerance)) return 1;
  let bad = most + 1;
  // Usually, the maximum fits.
  let next = most;
  while (next > good) {
    if (fits(i, next, tolerance)) good = next;
    else bad = next;
    next = (good + bad) >> 1;
  }
  return good;
}

/** Writes the subpath that consists of the fitted curves. */
function writeFitted(closed: bool): void {
  const f = fitted.a;
  const kept = fitted.n >> 3;
  const written = closed ? kept : kept + 1;
  output.push(closed ? 1 : 0);
  output.push(written);
  let at = output.n;
  output.resize(at + written * 6);
  const out = output.a;
  for (let k = 0; k < written; k++, at += 6) {
    const o = k < kept ? k * 8 : kept * 8 - 2;
    const before = k > 0 ? k * 8 - 4 : closed ? kept * 8 - 4 : 0;
    const after = k < kept ? k * 8 + 2 : kept * 8 - 2;
    unchecked((out[at] = f[o]));
    unchecked((out[at + 1] = f[o + 1]));
    unchecked((out[at + 2] = f[before]));
    unchecked((out[at + 3] = f[before + 1]));
    unchecked((out[at + 4] = f[after]));
    unchecked((out[at + 5] = f[after + 1]));
  }
}
