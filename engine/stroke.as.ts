import { covering, covers } from './cover.as';
import { drawPath } from './dashes.as';
import { Floats } from './growable.as';
import { solveHeap } from './heaps.as';
import { flagsOf, input, param, shapeCount, subpathsOf, writeUnchanged } from './input.as';
import { setDrawn } from './joints.as';
import { output } from './subpaths.as';
import { countResult, faceClass, joinClasses, solvePlane, startResults, writeResult } from './regions.as';
import { EVENODD, FILLED, addSegment, addShape, clearSegments, shapeFlags, shapeKey } from './segments.as';
import { setPen, sweepDot } from './pen.as';
import { refitResult } from './simplify.as';
import { sweepPath } from './sweep.as';

/** Computes strokes and offsets: bands along the outlines, alone or combined with the area inside. */

const CENTER = 0;
const INSIDE = 1;

/** The faces in the result: those under the band, or those that it adds to the area or removes from it. */
const BAND = 0;
const BAND_WITHIN = 1;
const BAND_WITHOUT = 2;
const GROWN = 3;
const SHRUNK = 4;

let rule: i32 = 0;

/** The shape with whose area the band is compared, and the key of bands that aren't compared. */
const AREA = 0;
const FREE = 1;

function judge(face: i32): void {
  const count = covering.n;
  if (count == 0) return;
  if (rule == BAND || rule == GROWN) {
    unchecked((faceClass.a[face] = 0));
    return;
  }
  const inArea = covers(AREA);
  if (rule == SHRUNK) {
    if (inArea && count == 1) unchecked((faceClass.a[face] = 0));
    return;
  }
  let counts = rule == BAND_WITHIN ? inArea && count > 1 : !inArea;
  for (let i = 0; i < count && !counts; i++) counts = unchecked(shapeKey.a[covering.a[i]]) == FREE;
  if (counts) unchecked((faceClass.a[face] = 0));
}

/** The cubics of a subpath, eight numbers each. Cubics without length are left out. */
const path = new Floats(1024);

/** Shorter lengths are rounding errors. */
const NOTHING: f64 = 1e-9;

function loadPath(a: StaticArray<f64>, at: i32): i32 {
  const closed = a[at] != 0;
  const count = a[at + 1] as i32;
  const first = at + 2;
  const end = closed ? count : count - 1;
  path.n = 0;
  for (let i = 0; i < end; i++) {
    const p = first + 6 * i;
    const q = i + 1 < count ? p + 6 : first;
    const x0 = a[p];
    const y0 = a[p + 1];
    const x3 = a[q];
    const y3 = a[q + 1];
    const leaving = abs(a[p + 4] - x0) + abs(a[p + 5] - y0);
    const arriving = abs(a[q + 2] - x3) + abs(a[q + 3] - y3);
    if (abs(x3 - x0) + abs(y3 - y0) + leaving + arriving < NOTHING) continue;
    // A handle that a rounding error has moved off its anchor would turn a line into a curve.
    const hasOut = leaving >= NOTHING;
    const hasIn = arriving >= NOTHING;
    path.push8(
      x0,
      y0,
      hasOut ? a[p + 4] : x0,
      hasOut ? a[p + 5] : y0,
      hasIn ? a[q + 2] : x3,
      hasIn ? a[q + 3] : y3,
      x3,
      y3,
    );
  }
  return path.n >> 3;
}

function skip(a: StaticArray<f64>, at: i32): i32 {
  return at + 2 + 6 * (a[at + 1] as i32);
}

function addArea(shape: i32, count: i32): void {
  const p = path.a;
  for (let i = 0; i < count * 8; i += 8) {
    addSegment(shape, p[i], p[i + 1], p[i + 2], p[i + 3], p[i + 4], p[i + 5], p[i + 6], p[i + 7]);
  }
}

/** Sets the key of all band shapes added since `first`. */
function markBands(first: i32, key: i32): void {
  for (let s = first; s < shapeFlags.n; s++) unchecked((shapeKey.a[s] = key));
}

/** Writes one result per shape: the outline of its stroke. */
export function runStroke(tolerance: f64): bool {
  startResults();
  const width = param(0, 0);
  if (!(width > 0)) return true;
  // Anything thinner than the tolerance is removed, so hairlines need a lower one.
  tolerance = min(tolerance, width * 0.2);
  // The sides needn't be more precise than the final curves drawn through them.
  const sideTolerance = max(tolerance, refitTolerance(width));
  const align = param(4, 0) as i32;
  const a = input.a;
  for (let s = 0; s < shapeCount; s++) {
    clearSegments();
    addShape(FILLED | (flagsOf(s) & EVENODD), -1);
    let at = subpathsOf(s);
    let aligned = false;
    for (let k = a[at - 1] as i32; k > 0; k--) {
      const closed = a[at] != 0;
      const first = shapeFlags.n;
      const count = loadPath(a, at);
      const held = closed && align != CENTER;
      setPen(held ? width * 2 : width, param(1, 0) as i32, param(2, 0) as i32, param(3, 10), sideTolerance);
      if (count > 0) drawPath(path, count, closed, width);
      else if (a[at + 1] > 0) sweepDot(a[at + 2], a[at + 3], 1, 0);
      if (held) {
        addArea(AREA, count);
        aligned = true;
      } else markBands(first, FREE);
      at = skip(a, at);
    }
    rule = !aligned ? BAND : align == INSIDE ? BAND_WITHIN : BAND_WITHOUT;
    if (!solveHeap(tolerance, judge, 1)) return false;
    joinClasses(1);
    const back = output.n;
    if (writeResult(0, s, -1)) refitResult(back, refitTolerance(width));
  }
  return true;
}

/**
 * Returns how far the curves of a result may deviate from the exact ones, which have many more pieces. The
 * difference is invisible at any zoom at which people view a stroke of this width.
 */
function refitTolerance(width: f64): f64 {
  return min(0.06, width * 0.02);
}

const outline = new Floats(1024);

/** Writes one result per shape: its area, expanded by a distance or reduced by a negative one. */
export function runOffset(tolerance: f64): bool {
  startResults();
  const distance = param(0, 0);
  const a = input.a;
  for (let s = 0; s < shapeCount; s++) {
    if (distance == 0) {
      writeUnchanged(s, -1);
      countResult();
      continue;
    }
    setDrawn(true);
    if (!findOutline(s, tolerance)) return false;
    setDrawn(false);
    clearSegments();
    addShape(FILLED, -1);
    setPen(abs(distance) * 2, param(1, 0) as i32, 0, param(2, 4), tolerance);
    const o = outline.a;
    let at: i32 = 1;
    for (let k = outline.n > 0 ? (o[0] as i32) : 0; k > 0; k--) {
      const count = loadPath(o, at);
      addArea(AREA, count);
      sweepPath(path, count, true);
      at = skip(o, at);
    }
    // An open path has no area that could be reduced. Expanded, it becomes a band.
    at = subpathsOf(s);
    for (let k = a[at - 1] as i32; k > 0 && distance > 0; k--) {
      if (a[at] == 0) {
        const count = loadPath(a, at);
        if (count > 0) sweepPath(path, count, false);
      }
      at = skip(a, at);
    }
    rule = distance > 0 ? GROWN : SHRUNK;
    if (!solveHeap(tolerance, judge, 1)) return false;
    joinClasses(1);
    const back = output.n;
    if (writeResult(0, s, -1)) refitResult(back, refitTolerance(abs(distance)));
  }
  return true;
}

/** Finds the outer border of a shape's closed subpaths, since parts inside it must not be offset. */
function findOutline(shape: i32, tolerance: f64): bool {
  clearSegments();
  addShape(flagsOf(shape) & (FILLED | EVENODD), -1);
  const a = input.a;
  let at = subpathsOf(shape);
  for (let k = a[at - 1] as i32; k > 0; k--) {
    if (a[at] != 0) addArea(AREA, loadPath(a, at));
    at = skip(a, at);
  }
  rule = BAND;
  if (!solvePlane(tolerance, judge)) return false;
  joinClasses(1);
  const back = output.n;
  const before = output.a[0];
  outline.n = 0;
  if (writeResult(0, 0, -1)) {
    for (let i = back + 3; i < output.n; i++) outline.push(unchecked(output.a[i]));
  }
  output.n = back;
  output.a[0] = before;
  return true;
}
