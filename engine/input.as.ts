import { Floats } from './growable.as';
import { STRING, addLine, addSegment, addShape, expectSegments } from './segments.as';
import { output } from './subpaths.as';

/** The packed shapes: parameters, then each shape's flags, key and subpaths, with six numbers per anchor. */
export const input = new Floats(4096);

/** The number of parameters and shapes, and the offset of each shape. */
export let paramCount: i32 = 0;
export let shapeCount: i32 = 0;
const shapeAt = new Floats(64);

/** The largest coordinate: far beyond any drawing, but floats still resolve hundredths of a micrometer. */
const LARGEST: f64 = 1e8;

/** Validates the whole input and finds its shapes. Returns false if it is malformed. */
export function readInput(): bool {
  const a = input.a;
  const n = input.n;
  shapeAt.n = 0;
  if (n < 2) return false;
  if (!isCount(a[0], n - 2)) return false;
  paramCount = a[0] as i32;
  let at: i32 = 1 + paramCount;
  if (!isCount(a[at], n)) return false;
  shapeCount = a[at++] as i32;
  for (let s = 0; s < shapeCount; s++) {
    if (at + 3 > n) return false;
    shapeAt.push(at);
    if (!isCount(a[at + 2], n)) return false;
    const subpaths = a[at + 2] as i32;
    at += 3;
    for (let k = 0; k < subpaths; k++) {
      if (at + 2 > n || !isCount(a[at + 1], n)) return false;
      const end = at + 2 + 6 * (a[at + 1] as i32);
      if (end > n) return false;
      for (let i = at + 2; i < end; i++) if (!(abs(unchecked(a[i])) <= LARGEST)) return false;
      at = end;
    }
  }
  expectSegments(n / 6);
  output.reserve(n);
  return at == n;
}

function isCount(value: f64, most: i32): bool {
  return value >= 0 && value <= most && value == Math.floor(value);
}

export function param(i: i32, missing: f64): f64 {
  return i < paramCount ? unchecked(input.a[1 + i]) : missing;
}

export function flagsOf(shape: i32): i32 {
  return input.a[offsetOf(shape)] as i32;
}

export function keyOf(shape: i32): i32 {
  return input.a[offsetOf(shape) + 1] as i32;
}

function offsetOf(shape: i32): i32 {
  return shapeAt.a[shape] as i32;
}

/** Returns the offset of a shape's subpaths. Their number is stored right before it. */
export function subpathsOf(shape: i32): i32 {
  return offsetOf(shape) + 3;
}

/** The bounding box of a shape's anchors and handles. */
export let boxLeft: f64 = 0;
export let boxTop: f64 = 0;
export let boxRight: f64 = 0;
export let boxBottom: f64 = 0;

export function measure(shape: i32): void {
  boxLeft = Infinity;
  boxTop = Infinity;
  boxRight = -Infinity;
  boxBottom = -Infinity;
  const a = input.a;
  let at = offsetOf(shape) + 3;
  for (let k = a[at - 1] as i32; k > 0; k--) {
    const end = at + 2 + 6 * (a[at + 1] as i32);
    for (let i = at + 2; i < end; i += 2) {
      boxLeft = min(boxLeft, unchecked(a[i]));
      boxRight = max(boxRight, unchecked(a[i]));
      boxTop = min(boxTop, unchecked(a[i + 1]));
      boxBottom = max(boxBottom, unchecked(a[i + 1]));
    }
    at = end;
  }
}

/** Returns the main orientation of some shapes: 1 in the direction of increasing angles, or else -1. */
export function directionOf(first: i32, end: i32): i32 {
  const a = input.a;
  let area: f64 = 0;
  for (let s = first; s < end; s++) {
    let at = offsetOf(s) + 3;
    for (let k = a[at - 1] as i32; k > 0; k--) {
      const from = at + 2;
      at = from + 6 * (a[at + 1] as i32);
      let before = at - 6;
      for (let i = from; i < at; i += 6) {
        area += between(a[from], a[from + 1], before, before + 4);
        area += between(a[from], a[from + 1], before + 4, i + 2);
        area += between(a[from], a[from + 1], i + 2, i);
        before = i;
      }
    }
  }
  return area < 0 ? -1 : 1;
}

/** Returns twice the area of the triangle between a point and two points of the input. */
function between(x: f64, y: f64, i: i32, k: i32): f64 {
  const a = input.a;
  return (a[i] - x) * (a[k + 1] - y) - (a[i + 1] - y) * (a[k] - x);
}

/**
 * Adds a shape of the input to the segments with the given flags, and returns its number there. Closes open
 * outlines with a straight line, unless the shape is a line that only cuts.
 */
export function takeShape(shape: i32, flags: i32): i32 {
  const id = addShape(flags, keyOf(shape));
  const a = input.a;
  let at = offsetOf(shape) + 3;
  for (let k = a[at - 1] as i32; k > 0; k--) {
    const closed = a[at] != 0;
    const count = a[at + 1] as i32;
    const first = at + 2;
    const last = first + 6 * (count - 1);
    for (let i = first; i < last; i += 6) {
      addSegment(id, a[i], a[i + 1], a[i + 4], a[i + 5], a[i + 8], a[i + 9], a[i + 6], a[i + 7]);
    }
    if (count > 0) {
      if (closed) {
        addSegment(
          id,
          a[last],
          a[last + 1],
          a[last + 4],
          a[last + 5],
          a[first + 2],
          a[first + 3],
          a[first],
          a[first + 1],
        );
      } else if (!(flags & STRING) && count > 1) {
        addLine(id, a[last], a[last + 1], a[first], a[first + 1]);
      }
    }
    at = last + 6;
  }
  return id;
}

/** Writes a shape of the input as an unchanged result. `cover` is a shape above it, or -1. */
export function writeUnchanged(shape: i32, cover: i32): void {
  const a = input.a;
  let at = offsetOf(shape) + 2;
  output.push(shape);
  output.push(1);
  output.push(cover < 0 ? 0 : 1);
  if (cover >= 0) output.push(cover);
  const subpaths = a[at] as i32;
  output.push(subpaths);
  at++;
  for (let k = 0; k < subpaths; k++) {
    const end = at + 2 + 6 * (a[at + 1] as i32);
    for (let i = at; i < end; i++) output.push(unchecked(a[i]));
    at = end;
  }
}
