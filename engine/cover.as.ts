import { edgeFrom, edgeHidden, edgeShape, edgeTwin } from './edges.as';
import { OUTSIDE, faceCount, faceOf } from './faces.as';
import { Ints } from './growable.as';
import { EVENODD, STRING, shapeFlags } from './segments.as';

/**
 * Finds the shapes that cover each face. A single walk from face to face keeps one record of the shapes at
 * the current place and updates it at every edge, so the cost depends only on the number of edges.
 */

/** The shapes that cover the face being visited, in no particular order. */
export const covering = new Ints(64);
const placeInCovering = new Ints(64);
const winding = new Ints(64);

/** A checksum of the windings, and its value in each face. */
let check: i32 = 0;
const faceCheck = new Ints(1024);

/** A tree of half-edges that connects all faces: the first one leaving each face, and the next after each. */
const faceDoor = new Ints(1024);
const doorHalf = new Ints(2048);
const doorNext = new Ints(2048);
const faceGroup = new Ints(1024);

export function covers(shape: i32): bool {
  return unchecked(placeInCovering.a[shape]) >= 0;
}

/** Returns the topmost shape below `limit` that covers the face being visited, or -1. */
export function topBelow(limit: i32): i32 {
  let top: i32 = -1;
  for (let i = 0; i < covering.n; i++) {
    const s = unchecked(covering.a[i]);
    if (s < limit && s > top) top = s;
  }
  return top;
}

/**
 * Visits every face once, starting with the one around everything. Returns false if the faces contradict each
 * other because of rounding errors, so that no result is reliable.
 */
export function visitFaces(visit: (face: i32) => void): bool {
  const shapes = shapeFlags.n;
  winding.fill(shapes, 0);
  placeInCovering.fill(shapes, -1);
  covering.n = 0;
  check = 0;
  if (!findDoors()) return false;
  faceCheck.resize(faceCount);
  walk.n = 0;
  entries.n = 0;
  enter(OUTSIDE, -1, visit);
  while (walk.n > 0) {
    const top = walk.n - 1;
    const door = unchecked(walk.a[top]);
    const entry = unchecked(entries.a[top]);
    if (door < 0) {
      if (entry >= 0) step(entry, 1);
      walk.n = top;
      entries.n = top;
      continue;
    }
    unchecked((walk.a[top] = doorNext.a[door]));
    const half = unchecked(doorHalf.a[door]);
    if (half == (entry ^ 1)) continue;
    step(half, -1);
    enter(unchecked(faceOf.a[half ^ 1]), half, visit);
  }
  return agree();
}

/** For each face on the current path: the next half-edge to cross, and the one by which it was entered. */
const walk = new Ints(1024);
const entries = new Ints(1024);

function enter(face: i32, entry: i32, visit: (face: i32) => void): void {
  unchecked((faceCheck.a[face] = check));
  walk.push(unchecked(faceDoor.a[face]));
  entries.push(entry);
  visit(face);
}

function groupOf(face: i32): i32 {
  const g = faceGroup.a;
  while (unchecked(g[face]) != face) {
    unchecked((g[face] = g[g[face]]));
    face = unchecked(g[face]);
  }
  return face;
}

/** Selects the half-edges that connect all faces, without any cycle. */
function findDoors(): bool {
  faceDoor.fill(faceCount, -1);
  faceGroup.resize(faceCount);
  for (let f = 0; f < faceCount; f++) unchecked((faceGroup.a[f] = f));
  doorHalf.n = 0;
  doorNext.n = 0;
  let missing = faceCount - 1;
  for (let e = 0; e < edgeFrom.n && missing > 0; e++) {
    if (unchecked(edgeHidden.a[e])) continue;
    const left = unchecked(faceOf.a[e * 2]);
    const right = unchecked(faceOf.a[e * 2 + 1]);
    if (left == right) continue;
    const a = groupOf(left);
    const b = groupOf(right);
    if (a == b) continue;
    unchecked((faceGroup.a[max(a, b)] = min(a, b)));
    addDoor(left, e * 2);
    addDoor(right, e * 2 + 1);
    missing--;
  }
  return missing == 0;
}

function addDoor(face: i32, half: i32): void {
  doorNext.push(unchecked(faceDoor.a[face]));
  unchecked((faceDoor.a[face] = doorHalf.n));
  doorHalf.push(half);
}

/** Returns a small number for each shape, so that sums of them distinguish sets of windings. */
function markOf(shape: i32): i32 {
  return ((shape + 1) * 7919) & 0xffffff;
}

/** Crosses a half-edge from its left to its right (-1) or back (1). */
function step(half: i32, way: i32): void {
  const lead = half & 1 ? -way : way;
  let e = half >> 1;
  while (e >= 0) {
    const shape = unchecked(edgeShape.a[e]);
    const flags = unchecked(shapeFlags.a[shape]);
    if (!(flags & STRING)) {
      const d = unchecked(edgeHidden.a[e]) == 2 ? -lead : lead;
      const before = unchecked(winding.a[shape]);
      const after = before + d;
      unchecked((winding.a[shape] = after));
      check = (check + d * markOf(shape)) | 0;
      const was = flags & EVENODD ? (before & 1) != 0 : before != 0;
      const is = flags & EVENODD ? (after & 1) != 0 : after != 0;
      if (was != is) {
        if (is) {
          unchecked((placeInCovering.a[shape] = covering.n));
          covering.push(shape);
        } else {
          const last = unchecked(covering.a[covering.n - 1]);
          const place = unchecked(placeInCovering.a[shape]);
          unchecked((covering.a[place] = last));
          unchecked((placeInCovering.a[last] = place));
          unchecked((placeInCovering.a[shape] = -1));
          covering.n--;
        }
      }
    }
    e = unchecked(edgeTwin.a[e]);
  }
}

/** Whether the windings on both sides of every edge match, including edges that the walk didn't cross. */
function agree(): bool {
  for (let lead = 0; lead < edgeFrom.n; lead++) {
    if (unchecked(edgeHidden.a[lead])) continue;
    let sum = unchecked(faceCheck.a[faceOf.a[lead << 1]]);
    let e = lead;
    while (e >= 0) {
      const shape = unchecked(edgeShape.a[e]);
      if (!(unchecked(shapeFlags.a[shape]) & STRING)) {
        sum -= unchecked(edgeHidden.a[e]) == 2 ? -markOf(shape) : markOf(shape);
      }
      e = unchecked(edgeTwin.a[e]);
    }
    if ((sum | 0) != unchecked(faceCheck.a[faceOf.a[(lead << 1) + 1]])) return false;
  }
  return true;
}
