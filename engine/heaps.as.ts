import { covering } from './cover.as';
import { MOST_CUTS, limitCuts, wasTooMuch } from './cuts.as';
import { Floats, Ints } from './growable.as';
import { areDrawn } from './joints.as';
import { output } from './subpaths.as';
import { faceClass, joinClasses, solvePlane, writeResult } from './regions.as';
import {
  FILLED,
  addSegment,
  addShape,
  clearSegments,
  segPoints,
  segShape,
  shapeFlags,
  shapeKey,
} from './segments.as';

/**
 * Unites shapes that lie on top of each other, so that most of them cross, such as the parts of a wide stroke
 * or thousands of dots. They are united in small groups first, and the results in groups again, which removes
 * hidden outlines early.
 */

const GROUP = 8;
/** More cuts per segment than this mean that shapes lie on top of each other. */
const HEAPED = 3;
/** The tolerance for the parts of a stroke. They are united exactly, since errors would add up. */
const EXACT: f64 = 1e-6;

/**
 * Like `solvePlane`, but faster for shapes that lie on top of each other. From shape `first` on, which is 0
 * or 1, only the total area of the shapes with each key matters.
 */
export function solveHeap(tolerance: f64, judge: (face: i32) => void, first: i32): bool {
  if (shapeFlags.n <= GROUP * 2) return solvePlane(tolerance, judge);
  limitCuts(segShape.n * HEAPED);
  const done = solvePlane(tolerance, judge);
  const heaped = !done && wasTooMuch();
  limitCuts(MOST_CUTS);
  return heaped ? uniteGroups(first, areDrawn ? tolerance : EXACT) && solvePlane(tolerance, judge) : done;
}

/** A copy of all segments and shapes, since the engine's own tables are used for one group at a time. */
const points = new Floats(1024);
const owners = new Ints(128);
const flags = new Ints(128);
const keys = new Ints(128);

function uniteGroups(alone: i32, tolerance: f64): bool {
  while (shapeFlags.n > GROUP) {
    const shapes = shapeFlags.n;
    takeTable();
    const old = points.n;
    let next: i32 = 0;
    let kept = alone;
    for (let first = alone; first < shapes; ) {
      const key = unchecked(keys.a[first]);
      let end = first + 1;
      while (end < shapes && end - first < GROUP && unchecked(keys.a[end]) == key) end++;
      clearSegments();
      for (let s = first; s < end; s++) addShape(unchecked(flags.a[s]), key);
      for (; next < old && unchecked(owners.a[next >> 3]) < end; next += 8) {
        const owner = unchecked(owners.a[next >> 3]);
        if (owner >= alone) addHeld(owner - first, next);
      }
      if (!solvePlane(tolerance, judgeCovered)) return false;
      joinClasses(1);
      holdUnion(kept);
      unchecked((flags.a[kept] = FILLED));
      unchecked((keys.a[kept++] = key));
      first = end;
    }
    clearSegments();
    for (let s = 0; s < kept; s++) addShape(unchecked(flags.a[s]), unchecked(keys.a[s]));
    for (let i = 0; i < old; i += 8) if (unchecked(owners.a[i >> 3]) < alone) addHeld(0, i);
    for (let i = old; i < points.n; i += 8) addHeld(unchecked(owners.a[i >> 3]), i);
  }
  return true;
}

function judgeCovered(face: i32): void {
  if (covering.n > 0) unchecked((faceClass.a[face] = 0));
}

const placeOf = new Ints(128);

/** Copies all segments, sorted by shape. */
function takeTable(): void {
  const shapes = shapeFlags.n;
  const count = segShape.n;
  flags.resize(shapes);
  keys.resize(shapes);
  for (let s = 0; s < shapes; s++) {
    unchecked((flags.a[s] = shapeFlags.a[s]));
    unchecked((keys.a[s] = shapeKey.a[s]));
  }
  placeOf.fill(shapes + 1, 0);
  for (let i = 0; i < count; i++) unchecked(placeOf.a[segShape.a[i] + 1]++);
  for (let s = 0; s < shapes; s++) unchecked((placeOf.a[s + 1] += placeOf.a[s]));
  points.resize(count * 8);
  owners.resize(count);
  for (let i = 0; i < count; i++) {
    const shape = unchecked(segShape.a[i]);
    const place = unchecked(placeOf.a[shape]++);
    unchecked((owners.a[place] = shape));
    for (let k = 0; k < 8; k++) unchecked((points.a[place * 8 + k] = segPoints.a[i * 8 + k]));
  }
}

function addHeld(shape: i32, at: i32): void {
  const p = points.a;
  addSegment(shape, p[at], p[at + 1], p[at + 2], p[at + 3], p[at + 4], p[at + 5], p[at + 6], p[at + 7]);
}

/** Stores the outline of the last solved group as the segments of one shape. */
function holdUnion(shape: i32): void {
  const back = output.n;
  const before = output.a[0];
  if (writeResult(0, 0, -1)) {
    const a = output.a;
    let at = back + 4;
    for (let k = a[back + 3] as i32; k > 0; k--) {
      const first = at + 2;
      const end = first + 6 * (a[at + 1] as i32);
      for (let p = first; p < end; p += 6) {
        const q = p + 6 < end ? p + 6 : first;
        points.push8(a[p], a[p + 1], a[p + 4], a[p + 5], a[q + 2], a[q + 3], a[q], a[q + 1]);
        owners.push(shape);
      }
      at = end;
    }
  }
  output.n = back;
  output.a[0] = before;
}
