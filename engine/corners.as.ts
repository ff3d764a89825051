import { addAcross, band } from './band.as';
import { Floats, Ints } from './growable.as';
import { addJoin, joinKind, hasTip, reach } from './pen.as';
import { segPoints, segShape } from './segments.as';

/**
 * Builds the corners of a stroke. Where two straight stretches meet, their sides are extended or shortened to
 * their intersection. Drawings have many such corners, and every line saved this way needn't be compared with
 * all others.
 */

/** For each straight stretch, the segment on its right side, followed by the one on its left side; or -1. */
const sideOf = new Ints(64);
/** How much can still be cut off its right and left side. */
const room = new Floats(128);

export function startCorners(stretches: i32): void {
  sideOf.fill(stretches, -1);
  room.resize(stretches * 2);
}

/** Records that this segment and the next one are the sides of a straight stretch. */
export function noteStraight(stretch: i32, segment: i32, length: f64): void {
  unchecked((sideOf.a[stretch] = segment));
  unchecked((room.a[stretch * 2] = length));
  unchecked((room.a[stretch * 2 + 1] = length));
}

/** Adds the corner at (x, y) between two existing stretches with the directions (ax, ay) and (bx, by). */
export function addCorner(before: i32, after: i32, x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64): void {
  const first = unchecked(sideOf.a[before]);
  const second = unchecked(sideOf.a[after]);
  const areStraight =
    first >= 0 && second >= 0 && unchecked(segShape.a[first]) == band && unchecked(segShape.a[second]) == band;
  const turn = ax * by - ay * bx;
  const ahead = ax * bx + ay * by;
  if (!areStraight || ahead < -0.99) {
    addJoin(x, y, ax, ay, bx, by, joinKind);
    return;
  }
  // Both sides meet on the line that bisects the angle, at the same distance inside and outside.
  const across = (turn > 0 ? -reach : reach) / (1 + ahead);
  const tipX = -(ay + by) * across;
  const tipY = (ax + bx) * across;
  const inner = turn > 0 ? 1 : 0;
  const cutOff = reach * max(abs(turn) / (1 + ahead), abs(turn));
  const firstRoom = before * 2 + inner;
  const secondRoom = after * 2 + inner;
  if (unchecked(room.a[firstRoom]) > cutOff && unchecked(room.a[secondRoom]) > cutOff) {
    unchecked((room.a[firstRoom] -= cutOff));
    unchecked((room.a[secondRoom] -= cutOff));
    joinSides(first, second, inner, x - tipX, y - tipY);
    dropAcross(x, y, ax, ay, bx, by, inner);
  }
  if (hasTip(ahead)) {
    joinSides(first, second, 1 - inner, x + tipX, y + tipY);
    dropAcross(x, y, ax, ay, bx, by, 1 - inner);
  } else addJoin(x, y, ax, ay, bx, by, joinKind);
}

/** Moves the ends of two stretches' right (0) or left (1) sides to one point. Left sides run backward. */
function joinSides(first: i32, second: i32, side: i32, x: f64, y: f64): void {
  moveEnd(first + side, 1 - side, x, y);
  moveEnd(second + side, side, x, y);
}

/** Moves the start (0) or the end (1) of a straight segment. */
function moveEnd(segment: i32, end: i32, x: f64, y: f64): void {
  const o = segment * 8 + end * 4;
  unchecked((segPoints.a[o] = x));
  unchecked((segPoints.a[o + 1] = y));
  unchecked((segPoints.a[o + 2] = x));
  unchecked((segPoints.a[o + 3] = y));
}

/** Removes the lines between the path and the former ends of its sides. */
function dropAcross(x: f64, y: f64, ax: f64, ay: f64, bx: f64, by: f64, side: i32): void {
  if (side == 0) {
    addAcross(x, y, x + ay * reach, y - ax * reach);
    addAcross(x + by * reach, y - bx * reach, x, y);
  } else {
    addAcross(x - ay * reach, y + ax * reach, x, y);
    addAcross(x, y, x - by * reach, y + bx * reach);
  }
}
