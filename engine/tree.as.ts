import { Floats, Ints } from './growable.as';
import { piecePoints, pieceSegment } from './segments.as';

/**
 * A tree of bounding boxes over the pieces, which avoids comparing each piece with every other one. A leaf
 * has a few successive pieces of an outline, and leaves that are close on the plane are close in the tree.
 */

const MOST_IN_LEAF = 4;
/** Four numbers per node: left, top, right, bottom. Node k has the children 2k and 2k + 1. The root is 1. */
export const treeBoxes = new Floats(8192);
/** The first leaf. All nodes after it are leaves, too. */
export let treeLeaves: i32 = 1;
/** The first piece of each leaf, and the one after its last. */
export const leafFirst = new Ints(1024);
export const leafEnd = new Ints(1024);

/** Whether the tree exists. Small strokes don't need it. */
export let hasTree: bool = false;

export function forgetTree(): void {
  hasTree = false;
}

/** Builds the tree. Boxes that come within `near` of each other count as overlapping. */
export function buildTree(near: f64): void {
  hasTree = true;
  gatherLeaves();
  const leaves = groupStart.n;
  treeLeaves = 1;
  while (treeLeaves < leaves) treeLeaves <<= 1;
  treeBoxes.resize(treeLeaves * 8);
  sortLeaves();
  leafFirst.fill(treeLeaves, 0);
  leafEnd.fill(treeLeaves, 0);
  const b = treeBoxes.a;
  const g = groupBoxes.a;
  for (let leaf = 0; leaf < treeLeaves; leaf++) {
    const k = (treeLeaves + leaf) << 2;
    if (leaf >= leaves) {
      unchecked((b[k] = Infinity));
      unchecked((b[k + 1] = Infinity));
      unchecked((b[k + 2] = -Infinity));
      unchecked((b[k + 3] = -Infinity));
      continue;
    }
    const group = unchecked(order.a[leaf]);
    const o = group << 2;
    unchecked((leafFirst.a[leaf] = groupStart.a[group]));
    unchecked((leafEnd.a[leaf] = group + 1 < leaves ? groupStart.a[group + 1] : pieceSegment.n));
    unchecked((b[k] = g[o] - near));
    unchecked((b[k + 1] = g[o + 1] - near));
    unchecked((b[k + 2] = g[o + 2] + near));
    unchecked((b[k + 3] = g[o + 3] + near));
  }
  for (let node = treeLeaves - 1; node >= 1; node--) {
    const k = node << 2;
    const c = k << 1;
    unchecked((b[k] = min(b[c], b[c + 4])));
    unchecked((b[k + 1] = min(b[c + 1], b[c + 5])));
    unchecked((b[k + 2] = max(b[c + 2], b[c + 6])));
    unchecked((b[k + 3] = max(b[c + 3], b[c + 7])));
  }
}

/** Groups of a few successive pieces along the outlines, and their bounding boxes. */
const groupStart = new Ints(1024);
const groupBoxes = new Floats(4096);

function gatherLeaves(): void {
  const count = pieceSegment.n;
  const p = piecePoints.a;
  groupStart.n = 0;
  groupBoxes.n = 0;
  let first: i32 = 0;
  while (first < count) {
    let left: f64 = Infinity;
    let top: f64 = Infinity;
    let right: f64 = -Infinity;
    let bottom: f64 = -Infinity;
    let i = first;
    do {
      const o = i << 3;
      const x0 = unchecked(p[o]);
      const y0 = unchecked(p[o + 1]);
      const x3 = unchecked(p[o + 6]);
      const y3 = unchecked(p[o + 7]);
      left = min(left, min(x0, x3));
      top = min(top, min(y0, y3));
      right = max(right, max(x0, x3));
      bottom = max(bottom, max(y0, y3));
      i++;
      // If the next piece starts somewhere else, a common box would cover everything in between.
      if (i < count && (unchecked(p[o + 8]) != x3 || unchecked(p[o + 9]) != y3)) break;
    } while (i < count && i - first < MOST_IN_LEAF);
    groupStart.push(first);
    groupBoxes.push(left);
    groupBoxes.push(top);
    groupBoxes.push(right);
    groupBoxes.push(bottom);
    first = i;
  }
}

/** The groups in the order of the leaves. */
const order = new Ints(1024);
const spare = new Ints(1024);
const keys = new Ints(1024);
const BITS = 10;
const tally = new StaticArray<i32>(1 << BITS);

/** Sorts the groups along a curve that fills the whole plane, so that neighbors stay together. */
function sortLeaves(): void {
  const leaves = groupStart.n;
  const g = groupBoxes.a;
  order.resize(leaves);
  spare.resize(leaves);
  keys.resize(leaves);
  let left: f64 = Infinity;
  let top: f64 = Infinity;
  let right: f64 = -Infinity;
  let bottom: f64 = -Infinity;
  for (let i = 0; i < leaves; i++) {
    const o = i << 2;
    const x = unchecked(g[o]) + unchecked(g[o + 2]);
    const y = unchecked(g[o + 1]) + unchecked(g[o + 3]);
    left = min(left, x);
    top = min(top, y);
    right = max(right, x);
    bottom = max(bottom, y);
  }
  const scale = (((1 << BITS) - 1) as f64) / max(max(right - left, bottom - top), 1e-9);
  for (let i = 0; i < leaves; i++) {
    const o = i << 2;
    const x = ((unchecked(g[o]) + unchecked(g[o + 2]) - left) * scale) as i32;
    const y = ((unchecked(g[o + 1]) + unchecked(g[o + 3]) - top) * scale) as i32;
    unchecked((keys.a[i] = spread(x) | (spread(y) << 1)));
    unchecked((spare.a[i] = i));
  }
  sortBy(spare, order, 0);
  sortBy(order, spare, BITS);
  for (let i = 0; i < leaves; i++) unchecked((order.a[i] = spare.a[i]));
}

/** Inserts a zero after each of the lowest ten bits. */
function spread(value: i32): i32 {
  let v = value;
  v = (v | (v << 8)) & 0x00ff00ff;
  v = (v | (v << 4)) & 0x0f0f0f0f;
  v = (v | (v << 2)) & 0x33333333;
  return (v | (v << 1)) & 0x55555555;
}

/** Sorts groups by some bits of their keys. Groups with equal bits keep their order. */
function sortBy(from: Ints, to: Ints, shift: i32): void {
  const count = from.n;
  const mask = (1 << BITS) - 1;
  tally.fill(0);
  for (let i = 0; i < count; i++) unchecked(tally[(keys.a[i] >> shift) & mask]++);
  for (let k = 0, sum = 0; k <= mask; k++) {
    const size = unchecked(tally[k]);
    unchecked((tally[k] = sum));
    sum += size;
  }
  for (let i = 0; i < count; i++) {
    const group = unchecked(from.a[i]);
    unchecked((to.a[tally[(keys.a[group] >> shift) & mask]++] = group));
  }
}

/** The pairs of nodes still to be visited, at most three for each level of the tree. */
const pairs = new StaticArray<i32>(256);
let waiting: i32 = 0;

/**
 * Calls `meet` for every pair of leaves with overlapping boxes, and for each leaf with itself. Stops and
 * returns false as soon as `meet` returns false.
 */
export function visitPairs(meet: (l: i32, r: i32) => bool): bool {
  waiting = 0;
  keep(1, 1);
  while (waiting > 0) {
    waiting -= 2;
    const m = unchecked(pairs[waiting]);
    const n = unchecked(pairs[waiting + 1]);
    if (m >= treeLeaves) {
      if (!meet(m - treeLeaves, n - treeLeaves)) return false;
      continue;
    }
    const l = m << 1;
    const r = n << 1;
    keep(l, r);
    keep(l + 1, r + 1);
    keep(l, r + 1);
    if (m != n) keep(l + 1, r);
  }
  return true;
}

/** Adds a pair of nodes to the list if their boxes overlap. An empty box doesn't even overlap itself. */
function keep(m: i32, n: i32): void {
  const b = treeBoxes.a;
  const i = m << 2;
  const k = n << 2;
  if (unchecked(b[i]) > unchecked(b[k + 2]) || unchecked(b[k]) > unchecked(b[i + 2])) return;
  if (unchecked(b[i + 1]) > unchecked(b[k + 3]) || unchecked(b[k + 1]) > unchecked(b[i + 3])) return;
  unchecked((pairs[waiting] = m));
  unchecked((pairs[waiting + 1] = n));
  waiting += 2;
}
