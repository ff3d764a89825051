import { at, solveBetween } from './cubic.as';
import { edgeFrom, edgeHidden, edgePiece, edgeRange, edgeTo, firstEdge, realEdges } from './edges.as';
import { Ints } from './growable.as';
import { piecePoints } from './segments.as';
import { hasTree, leafEnd, leafFirst, treeBoxes, treeLeaves } from './tree.as';
import { vertexX, vertexY } from './vertices.as';

/**
 * Finds what lies to the left of a part of the drawing. Many objects in drawings are aligned, and a line of
 * sight that grazes a curve or passes through a vertex doesn't show on which side it is. So the lines slope
 * slightly, and if one still comes too close to such a place, the next one is tried.
 */

/** The slopes of the lines of sight: angles that hardly occur in drawings. */
const SLOPES: StaticArray<f64> = [0.0173, -0.0911, 0.2371, -0.4617, 0.8329, -1.3931];

/** Places closer together than this can't be distinguished. */
let blur: f64 = 0;

export function setSight(nearness: f64): void {
  blur = nearness * 4;
}

/** The line of sight: `heightOf` is 0 on it. */
let startX: f64 = 0;
let startY: f64 = 0;
let slope: f64 = 0;

/** The nearest place found so far, the half-edge there, and the nearest place that is ambiguous. */
let seenX: f64 = 0;
let seen: i32 = -1;
let blurredX: f64 = 0;

/** Looks left from a vertex, past edges that don't count. Returns the visible face's half-edge, or -1. */
export function firstToTheLeft(v: i32, counts: (edge: i32) => bool): i32 {
  startX = unchecked(vertexX.a[v]);
  startY = unchecked(vertexY.a[v]);
  for (let i = 0; i < SLOPES.length; i++) {
    slope = unchecked(SLOPES[i]);
    look(counts);
    if (blurredX <= seenX - blur) break;
  }
  return seen;
}

function heightOf(x: f64, y: f64): f64 {
  return y - startY + slope * (x - startX);
}

const nodeStack = new Ints(64);

function look(counts: (edge: i32) => bool): void {
  seen = -1;
  seenX = -Infinity;
  blurredX = -Infinity;
  if (!hasTree) {
    lookAlong(0, realEdges, counts);
    return;
  }
  nodeStack.n = 0;
  nodeStack.push(1);
  while (nodeStack.n > 0) {
    const node = unchecked(nodeStack.a[--nodeStack.n]);
    if (!isInSight(node << 2)) continue;
    if (node < treeLeaves) {
      // Boxes that start farther right are usually nearer, and hide what comes later.
      const first = node << 1;
      const isNearer = unchecked(treeBoxes.a[first << 2]) > unchecked(treeBoxes.a[(first << 2) + 4]);
      nodeStack.push(isNearer ? first + 1 : first);
      nodeStack.push(isNearer ? first : first + 1);
      continue;
    }
    const leaf = node - treeLeaves;
    lookAlong(unchecked(firstEdge.a[leafFirst.a[leaf]]), unchecked(firstEdge.a[leafEnd.a[leaf]]), counts);
  }
}

function lookAlong(first: i32, end: i32, counts: (edge: i32) => bool): void {
  for (let e = first; e < end; e++) if (!unchecked(edgeHidden.a[e]) && counts(e)) lookAt(e);
}

/** Whether the line of sight crosses a box of the tree before it ends. */
function isInSight(k: i32): bool {
  const boxes = treeBoxes.a;
  const left = max(unchecked(boxes[k]), seenX);
  const right = min(unchecked(boxes[k + 2]), startX);
  if (left > right) return false;
  const atLeft = startY - slope * (left - startX);
  const atRight = startY - slope * (right - startX);
  return max(atLeft, atRight) >= unchecked(boxes[k + 1]) && min(atLeft, atRight) <= unchecked(boxes[k + 3]);
}

/** Finds where the line of sight crosses an edge: up to three times, between the extremes of its height. */
function lookAt(e: i32): void {
  const from = unchecked(edgeFrom.a[e]);
  const to = unchecked(edgeTo.a[e]);
  const fromX = unchecked(vertexX.a[from]);
  const toX = unchecked(vertexX.a[to]);
  const fromY = unchecked(vertexY.a[from]);
  const toY = unchecked(vertexY.a[to]);
  if (min(fromX, toX) >= startX || max(fromX, toX) < seenX - blur) return;
  // An edge stays within the bounding box of its ends. If all four corners are on the same side of the line,
  // so is the edge.
  const first = heightOf(fromX, fromY);
  const last = heightOf(toX, toY);
  const third = heightOf(fromX, toY);
  const fourth = first + last - third;
  if (min(min(first, last), min(third, fourth)) > blur) return;
  if (max(max(first, last), max(third, fourth)) < -blur) return;
  if (abs(first) <= blur) noteBlur(fromX);
  if (abs(last) <= blur) noteBlur(toX);
  const p = piecePoints.a;
  const o = unchecked(edgePiece.a[e]) << 3;
  const p0 = heightOf(unchecked(p[o]), unchecked(p[o + 1]));
  const p1 = heightOf(unchecked(p[o + 2]), unchecked(p[o + 3]));
  const p2 = heightOf(unchecked(p[o + 4]), unchecked(p[o + 5]));
  const p3 = heightOf(unchecked(p[o + 6]), unchecked(p[o + 7]));
  const x0 = unchecked(p[o]);
  const x1 = unchecked(p[o + 2]);
  const x2 = unchecked(p[o + 4]);
  const x3 = unchecked(p[o + 6]);
  // A curve stays within the lines between its control points.
  let farthest = max(reachOf(p0, x0, p3, x3), max(reachOf(p0, x0, p1, x1), reachOf(p0, x0, p2, x2)));
  farthest = max(farthest, max(reachOf(p1, x1, p2, x2), max(reachOf(p1, x1, p3, x3), reachOf(p2, x2, p3, x3))));
  if (farthest < seenX - blur) return;
  let t = unchecked(edgeRange.a[e * 2]);
  const end = unchecked(edgeRange.a[e * 2 + 1]);
  let height = first;
  // The roots of the derivative, the lower one first.
  const a = p3 - 3 * p2 + 3 * p1 - p0;
  const b = p2 - 2 * p1 + p0;
  const c = p1 - p0;
  const d = b * b - a * c;
  if (d > 0) {
    const q = b < 0 ? -b + Math.sqrt(d) : -b - Math.sqrt(d);
    const r = q / a;
    const s = c / q;
    for (let k = 0; k < 2; k++) {
      const turn = k == 0 ? min(r, s) : max(r, s);
      if (!(turn > t && turn < end)) continue;
      const level = at(p0, p1, p2, p3, turn);
      if (abs(level) <= blur) noteBlur(placeOn(o, turn));
      if (height < 0 != level < 0) see(e, placeOn(o, solveBetween(p0, p1, p2, p3, 0, t, turn)), level > height);
      t = turn;
      height = level;
    }
  }
  if (height < 0 != last < 0) see(e, placeOn(o, solveBetween(p0, p1, p2, p3, 0, t, end)), last > height);
}

/** Returns where the line of sight passes between two points with the given heights, or -Infinity. */
function reachOf(height: f64, x: f64, otherHeight: f64, otherX: f64): f64 {
  if (height < 0 == otherHeight < 0) return -Infinity;
  return x + ((otherX - x) * height) / (height - otherHeight);
}

function placeOn(o: i32, t: f64): f64 {
  const p = piecePoints.a;
  return at(unchecked(p[o]), unchecked(p[o + 2]), unchecked(p[o + 4]), unchecked(p[o + 6]), t);
}

function noteBlur(x: f64): void {
  if (x < startX + blur) blurredX = max(blurredX, x);
}

/** Records that the line of sight crosses an edge at x. */
function see(e: i32, x: f64, rises: bool): void {
  if (x >= startX) return;
  if (abs(x - seenX) <= blur) noteBlur(x);
  if (x <= seenX) return;
  seenX = x;
  // If the edge comes from above, the face toward increasing x is on its left.
  seen = rises ? (e << 1) + 1 : e << 1;
}
