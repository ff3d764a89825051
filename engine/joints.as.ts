import {
  edgeFrom,
  edgeHidden,
  edgePiece,
  edgeRange,
  edgeTo,
  edgeTwin,
  realEdges,
  spokeStart,
} from './edges.as';
import { pieceFrom, pieceTo } from './cuts.as';
import { Ints } from './growable.as';
import { pieceRange, pieceSegment } from './segments.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * Gives vertices that almost coincide a common place in the results, so that no outline has two anchors on
 * top of each other. All faces around them use the same place, so they still fit together.
 */

/** The vertex whose place each vertex uses, usually its own. Valid only if `hasShared` is set. */
export const placeOf = new Ints(1024);
export let hasShared: bool = false;

const isJoint = new Ints(1024);

/** The end of a segment at each vertex: twice the segment's number, plus one for its far end; or -1. */
export const anchorAt = new Ints(1024);

/**
 * Whether the segments come from a drawing. If so, they are kept where nothing else meets them, however short
 * or thin they are. Otherwise, they belong to a stroke that is being computed.
 */
export let areDrawn: bool = true;

export function setDrawn(drawn: bool): void {
  areDrawn = drawn;
}

export function forgetPlaces(): void {
  hasShared = false;
}

/** Finds the vertices that share a place: those connected by a border edge shorter than `distance`. */
export function sharePlaces(isBorder: (edge: i32) => bool, distance: f64): void {
  hasShared = false;
  // Sharing a place can bring an edge next to another shared place, so this is repeated.
  for (let round = 0; round < 4 && shareMore(isBorder, distance); round++);
}

function shareMore(isBorder: (edge: i32) => bool, distance: f64): bool {
  let found = false;
  const xs = vertexX.a;
  const ys = vertexY.a;
  for (let e = 0; e < realEdges; e++) {
    const v = unchecked(edgeFrom.a[e]);
    const w = unchecked(edgeTo.a[e]);
    if (abs(unchecked(xs[v]) - unchecked(xs[w])) + abs(unchecked(ys[v]) - unchecked(ys[w])) > distance)
      continue;
    if (unchecked(edgeHidden.a[e]) || !isBorder(e)) continue;
    if (areDrawn && (isWhole(e) || (!isBusy(v) && !isBusy(w)))) continue;
    if (!hasShared) findAnchors();
    hasShared = true;
    const a = sharedPlace(v);
    const b = sharedPlace(w);
    if (a == b) continue;
    if (abs(unchecked(xs[a]) - unchecked(xs[b])) + abs(unchecked(ys[a]) - unchecked(ys[b])) > distance)
      continue;
    // An anchor of an outline keeps its place. Between two equal vertices, the first one does.
    const hasA = unchecked(anchorAt.a[a]) >= 0;
    const first = hasA == unchecked(anchorAt.a[b]) >= 0 ? a < b : hasA;
    if (first) unchecked((placeOf.a[b] = a));
    else unchecked((placeOf.a[a] = b));
    unchecked((isJoint.a[v] = 1));
    unchecked((isJoint.a[w] = 1));
    found = true;
  }
  return found;
}

/** Whether more than one outline passes through a vertex, or through another one that shares its place. */
export function isBusy(v: i32): bool {
  if (hasShared && unchecked(isJoint.a[v])) return true;
  return unchecked(spokeStart.a[v + 1]) - unchecked(spokeStart.a[v]) > 2;
}

/** Whether an edge, or one that coincides with it, is a whole segment. */
function isWhole(edge: i32): bool {
  for (let e = edge; e >= 0; e = unchecked(edgeTwin.a[e])) {
    const p = unchecked(edgePiece.a[e]) * 2;
    const whole = unchecked(edgeRange.a[e * 2]) == 0 && unchecked(edgeRange.a[e * 2 + 1]) == 1;
    if (whole && unchecked(pieceRange.a[p]) == 0 && unchecked(pieceRange.a[p + 1]) == 1) return true;
  }
  return false;
}

export function sharedPlace(v: i32): i32 {
  const p = placeOf.a;
  while (unchecked(p[v]) != v) {
    unchecked((p[v] = p[p[v]]));
    v = unchecked(p[v]);
  }
  return v;
}

function findAnchors(): void {
  const vertices = vertexX.n;
  placeOf.resize(vertices);
  for (let v = 0; v < vertices; v++) unchecked((placeOf.a[v] = v));
  isJoint.fill(vertices, 0);
  anchorAt.fill(vertices, -1);
  for (let p = pieceSegment.n - 1; p >= 0; p--) {
    const end = unchecked(pieceSegment.a[p]) * 2;
    if (unchecked(pieceRange.a[p * 2 + 1]) == 1) unchecked((anchorAt.a[pieceTo.a[p]] = end + 1));
    if (unchecked(pieceRange.a[p * 2]) == 0) unchecked((anchorAt.a[pieceFrom.a[p]] = end));
  }
}
