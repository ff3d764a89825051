/*
 * Combines all shapes of the input into one or more results. The shapes are first taken into
 * shared tables. A solver then divides the plane into faces and calls `judge`, which gives a face
 * that belongs to the result a class and an owner. Faces are joined by class or with their
 * neighbours before the results are written. `judge` gets its settings from the module's
 * variables, so these must be set before solving.
 */
import { covering, covers, topBelow } from './cover.as';
import { solveHeap } from './heaps.as';
import { directionOf, flagsOf, keyOf, shapeCount, takeShape } from './input.as';
import { CROP, DIVIDE, EXCLUDE, INTERSECT, MERGE, MINUS_BACK, MINUS_FRONT, UNITE } from './operations.as';
import {
  clearCovers,
  faceClass,
  faceOwner,
  hideThinFaces,
  joinClasses,
  joinNeighbours,
  keepFaces,
  noteCover,
  solvePlane,
  startResults,
  writeByOwner,
  writeResult,
} from './regions.as';
import { STRING, clearSegments, shapeKey } from './segments.as';
import { setDirection } from './subpaths.as';

/** The operations that evaluate all shapes together. */

let operation: i32 = 0;
/** The number of operands with an area, and their range of shapes. Shapes with the same key form one. */
let areas: i32 = 0;
/**
 * Indices of the first and last shape with an area, or -1 if there is none.
 */
let bottom: i32 = 0;
let top: i32 = 0;
const taken = new Set<i32>();

export function runBoolean(op: i32, tolerance: f64): bool {
  operation = op;
  startResults();
  clearSegments();
  clearCovers();
  taken.clear();
  areas = 0;
  bottom = -1;
  top = -1;
  for (let s = 0; s < shapeCount; s++) {
    const flags = flagsOf(s);
    takeShape(s, flags);
    // Strings are taken too, but they are no operands: counting them would raise the number that
    // INTERSECT has to reach.
    if (flags & STRING) continue;
    const key = keyOf(s);
    // A negative key means that the shape is an operand by itself. Keys -1, 5, 5, -1 give three
    // areas.
    if (key < 0 || !taken.has(key)) areas++;
    taken.add(key);
    if (bottom < 0) bottom = s;
    top = s;
  }
  if (areas == 0) return true;
  if (op >= DIVIDE) setDirection(directionOf(0, shapeCount));
  if (op == UNITE) {
    shapeKey.fill(shapeKey.n, -1);
    if (!solveHeap(tolerance, judge, 0)) return false;
  } else if (!solvePlane(tolerance, judge)) return false;
  // This relies on the order of the operations' numbers. Up to MINUS_BACK, `judge` uses only owner
  // 0, so there is a single class to write.
  if (op <= MINUS_BACK) {
    joinClasses(1);
    writeResult(0, op == MINUS_FRONT ? bottom : top, -1);
  } else if (op == DIVIDE) writeByOwner(keepFaces(), shapeCount, true);
  else {
    hideThinFaces();
    writeByOwner(joinNeighbours(true), shapeCount, false);
  }
  return true;
}

/** Decides whether the face being visited belongs to the result, and which shape owns it. */
function judge(face: i32): void {
  if (covering.n == 0) return;
  let owner: i32 = -1;
  switch (operation) {
    case UNITE:
      owner = 0;
      break;
    case INTERSECT:
      if (operandsCovering() == areas) owner = 0;
      break;
    case EXCLUDE:
      // An odd number keeps the face: the overlap of two operands is left out, that of three is
      // kept.
      if (operandsCovering() & 1) owner = 0;
      break;
    case MINUS_FRONT:
      if (isCoveredOnlyBy(bottom)) owner = 0;
      break;
    case MINUS_BACK:
      if (isCoveredOnlyBy(top)) owner = 0;
      break;
    case CROP:
      // A negative owner leaves the face out, here and in the other cases.
      if (covers(top)) owner = topBelow(top);
      break;
    default:
      owner = topBelow(shapeCount);
  }
  if (owner < 0) return;
  const key = operation == MERGE ? unchecked(shapeKey.a[owner]) : -1;
  // Keys are moved past the shape indices so that the two can't collide. With four shapes, key 2
  // becomes class 6, while shape 3 without a key remains class 3.
  unchecked((faceClass.a[face] = key < 0 ? owner : shapeCount + key));
  unchecked((faceOwner.a[face] = owner));
  if (operation == DIVIDE) noteCover(face);
}

/**
 * Counts a key only where it first occurs in the list of covering shapes: keys 5, -1, 5 give 2.
 */
function operandsCovering(): i32 {
  let count: i32 = 0;
  for (let i = 0; i < covering.n; i++) {
    const key = unchecked(shapeKey.a[covering.a[i]]);
    let before = key < 0 ? -1 : i - 1;
    while (before >= 0 && unchecked(shapeKey.a[covering.a[before]]) != key) before--;
    if (before < 0) count++;
  }
  return count;
}

/** Whether the face being visited is covered only by the operand of this shape. */
function isCoveredOnlyBy(shape: i32): bool {
  const key = unchecked(shapeKey.a[shape]);
  if (key < 0) return covering.n == 1 && covers(shape);
  // An empty list would pass this loop, but `judge` has already returned in that case.
  for (let i = 0; i < covering.n; i++) if (unchecked(shapeKey.a[covering.a[i]]) != key) return false;
  return true;
}

/** Writes one result per key: the union of all its shapes. */
export function runGroups(tolerance: f64): bool {
  startResults();
  operation = UNITE;
  taken.clear();
  for (let first = 0; first < shapeCount; first++) {
    const key = keyOf(first);
    // Equal negative keys form a group here too, unlike in `runBoolean`.
    if (taken.has(key)) continue;
    taken.add(key);
    clearSegments();
    for (let s = first; s < shapeCount; s++) if (keyOf(s) == key) takeShape(s, flagsOf(s));
    if (!solveHeap(tolerance, judge, 0)) return false;
    joinClasses(1);
    writeResult(0, first, -1);
  }
  return true;
}

/** Writes one result per shape: its area with a single outline. */
export function runNormalize(tolerance: f64): bool {
  startResults();
  operation = UNITE;
  for (let s = 0; s < shapeCount; s++) {
    clearSegments();
    // Without the flag, a string is treated as an area as well.
    takeShape(s, flagsOf(s) & ~STRING);
    if (!solvePlane(tolerance, judge)) return false;
    joinClasses(1);
    writeResult(0, s, -1);
  }
  return true;
}
