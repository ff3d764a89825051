import { Floats } from './growable.as';
import { piecePoints, pieceSegment } from './segments.as';

/**
 * A tree of boxes over the pieces in their order along the outlines, where neighbours lie close together. It spares
 * comparing each piece with every other one.
 */

/** Each leaf holds two pieces to this power. */
export const LEAF_SHIFT = 2;
/** Four numbers a node: left, top, right, bottom. */
export const treeBoxes = new Floats(8192);
export let treeLeaves: i32 = 1;

/** Builds the tree; boxes count as meeting when they come this near to each other. */
export function buildTree(near: f64): void {
  const count = pieceSegment.n;
  treeLeaves = 1;
  while (treeLeaves << LEAF_SHIFT < count) treeLeaves <<= 1;
  treeBoxes.resize(treeLeaves * 8);
  const b = treeBoxes.a;
  const p = piecePoints.a;
  for (let leaf = 0; leaf < treeLeaves; leaf++) {
    let left: f64 = Infinity;
    let top: f64 = Infinity;
    let right: f64 = -Infinity;
    let bottom: f64 = -Infinity;
    const first = leaf << LEAF_SHIFT;
    const end = min(first + (1 << LEAF_SHIFT), count);
    for (let i = first; i < end; i++) {
      const o = i << 3;
      const x0 = unchecked(p[o]);
      const y0 = unchecked(p[o + 1]);
      const x3 = unchecked(p[o + 6]);
      const y3 = unchecked(p[o + 7]);
      left = min(left, min(x0, x3));
      top = min(top, min(y0, y3));
      right = max(right, max(x0, x3));
      bottom = max(bottom, max(y0, y3));
    }
    const k = (treeLeaves + leaf) << 2;
    unchecked((b[k] = left - near));
    unchecked((b[k + 1] = top - near));
    unchecked((b[k + 2] = right + near));
    unchecked((b[k + 3] = bottom + near));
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

/** Pairs of nodes that are yet to be looked at: at most three a level of the tree wait at once. */
const pairs = new Int32Array(256);

/** Hands on every pair of pieces from boxes that meet, until it is told to stop: then the answer is false. */
export function visitPairs(meet: (i: i32, k: i32) => bool): bool {
  const p = pairs;
  const b = treeBoxes.a;
  unchecked((p[0] = 1));
  unchecked((p[1] = 1));
  let top: i32 = 2;
  while (top > 0) {
    top -= 2;
    const m = unchecked(p[top]);
    const n = unchecked(p[top + 1]);
    if (m != n) {
      const i = m << 2;
      const k = n << 2;
      if (
        unchecked(b[i]) > unchecked(b[k + 2]) ||
        unchecked(b[k]) > unchecked(b[i + 2]) ||
        unchecked(b[i + 1]) > unchecked(b[k + 3]) ||
        unchecked(b[k + 1]) > unchecked(b[i + 3])
      ) {
        continue;
      }
    }
    if (m >= treeLeaves) {
      if (!visitLeaves(m - treeLeaves, n - treeLeaves, meet)) return false;
      continue;
    }
    const l = m << 1;
    const r = n << 1;
    unchecked((p[top] = l));
    unchecked((p[top + 1] = r));
    unchecked((p[top + 2] = l + 1));
    unchecked((p[top + 3] = r + 1));
    unchecked((p[top + 4] = l));
    unchecked((p[top + 5] = r + 1));
    top += 6;
    if (m == n) continue;
    unchecked((p[top] = l + 1));
    unchecked((p[top + 1] = r));
    top += 2;
  }
  return true;
}

function visitLeaves(l: i32, r: i32, meet: (i: i32, k: i32) => bool): bool {
  const count = pieceSegment.n;
  const iEnd = min((l + 1) << LEAF_SHIFT, count);
  const kEnd = min((r + 1) << LEAF_SHIFT, count);
  for (let i = l << LEAF_SHIFT; i < iEnd; i++) {
    for (let k = l == r ? i + 1 : r << LEAF_SHIFT; k < kEnd; k++) {
      if (!meet(i, k)) return false;
    }
  }
  return true;
}
