import {
  OUTSIDE,
  borderEdge,
  borderNext,
  edgeFrom,
  edgeHidden,
  edgePiece,
  edgeTwin,
  faceBorder,
  faceCount,
  faceOf,
  follow,
} from './arrangement.as';
import { Ints } from './growable.as';
import { EVENODD, STRING, pieceSegment, segShape, shapeFlags } from './segments.as';

/**
 * Which shapes cover each face. One walk from face to face keeps a single record of the shapes around the
 * current place and changes it at every edge, so that thousands of shapes cost no more than their edges.
 */

/** The shapes that cover the face being visited, in no order. */
export const covering = new Ints(64);
const placeInCovering = new Ints(64);
const winding = new Ints(64);

let check: i32 = 0;
const faceCheck = new Ints(1024);
const visited = new Ints(1024);
const walkEdge = new Ints(1024);
const walkBorder = new Ints(1024);
const walkEntry = new Ints(1024);

export function covers(shape: i32): bool {
  return unchecked(placeInCovering.a[shape]) >= 0;
}

/** The highest shape that covers the face being visited and lies below `limit`, or -1. */
export function topBelow(limit: i32): i32 {
  let top: i32 = -1;
  for (let i = 0; i < covering.n; i++) {
    const s = unchecked(covering.a[i]);
    if (s < limit && s > top) top = s;
  }
  return top;
}

/**
 * Visits every face once, the face around everything first. False when the faces contradict each other, which
 * means that the arithmetic went wrong somewhere and nothing found from them can be relied on.
 */
export function visitFaces(visit: (face: i32) => void): bool {
  const shapes = shapeFlags.n;
  winding.fill(shapes, 0);
  placeInCovering.fill(shapes, -1);
  covering.n = 0;
  check = 0;
  visited.fill(faceCount, 0);
  faceCheck.fill(faceCount, 0);
  walkEdge.n = 0;
  walkBorder.n = 0;
  walkEntry.n = 0;
  enter(OUTSIDE, -1);
  visit(OUTSIDE);
  let count: i32 = 1;
  while (walkEdge.n > 0) {
    const top = walkEdge.n - 1;
    const h = unchecked(walkEdge.a[top]);
    if (h < 0) {
      const entry = unchecked(walkEntry.a[top]);
      if (entry >= 0) step(entry, 1);
      walkEdge.n = top;
      walkBorder.n = top;
      walkEntry.n = top;
      continue;
    }
    const b = unchecked(walkBorder.a[top]);
    let next = follow(h);
    if (next == unchecked(borderEdge.a[b])) {
      const other = unchecked(borderNext.a[b]);
      unchecked((walkBorder.a[top] = other));
      next = other < 0 ? -1 : unchecked(borderEdge.a[other]);
    }
    unchecked((walkEdge.a[top] = next));
    const face = unchecked(faceOf.a[h ^ 1]);
    if (unchecked(visited.a[face])) continue;
    step(h, -1);
    enter(face, h);
    visit(face);
    count++;
  }
  return count == faceCount && agree();
}

function enter(face: i32, entry: i32): void {
  const b = unchecked(faceBorder.a[face]);
  unchecked((visited.a[face] = 1));
  unchecked((faceCheck.a[face] = check));
  walkEdge.push(b < 0 ? -1 : unchecked(borderEdge.a[b]));
  walkBorder.push(b);
  walkEntry.push(entry);
}

/** A small number of its own for each shape, so that sums of them tell sets of windings apart. */
function markOf(shape: i32): i32 {
  return ((shape + 1) * 7919) & 0xffffff;
}

/** Crosses a half-edge from its left to its right (-1) or back (1). */
function step(half: i32, way: i32): void {
  const lead = half & 1 ? -way : way;
  let e = half >> 1;
  while (e >= 0) {
    const shape = unchecked(segShape.a[pieceSegment.a[edgePiece.a[e]]]);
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

/** Whether every edge, not only those that were crossed, has the right difference between its sides. */
function agree(): bool {
  for (let lead = 0; lead < edgeFrom.n; lead++) {
    if (unchecked(edgeHidden.a[lead])) continue;
    let sum = unchecked(faceCheck.a[faceOf.a[lead << 1]]);
    let e = lead;
    while (e >= 0) {
      const shape = unchecked(segShape.a[pieceSegment.a[edgePiece.a[e]]]);
      if (!(unchecked(shapeFlags.a[shape]) & STRING)) {
        sum -= unchecked(edgeHidden.a[e]) == 2 ? -markOf(shape) : markOf(shape);
      }
      e = unchecked(edgeTwin.a[e]);
    }
    if ((sum | 0) != unchecked(faceCheck.a[faceOf.a[(lead << 1) + 1]])) return false;
  }
  return true;
}
