import type { Anchor } from '../../core/geometry/types';

/** The distance below which points and handles coincide. */
const SAME = 1e-6;
/** The maximum distance of a redundant point from the straight line through its neighbors. */
const ON_LINE = 1e-4;

/** Removes points on straight lines and points that coincide with the previous one. */
export function removeRedundantPoints(anchors: Anchor[], closed: boolean): Anchor[] {
  const kept: Anchor[] = [];
  for (const anchor of anchors) {
    kept.push(anchor);
    while (kept.length > 2 && isRedundant(kept.at(-3)!, kept.at(-2)!, anchor)) kept.splice(-2, 1);
  }
  if (closed) {
    for (let tries = kept.length; tries > 0 && kept.length > 3; tries--) {
      const [first, second] = kept;
      const last = kept.at(-1)!;
      if (isRedundant(kept.at(-2)!, last, first)) kept.pop();
      else if (isRedundant(last, first, second)) kept.shift();
      else break;
    }
  }
  return kept.length < (closed ? 3 : 2) ? anchors : kept;
}

/** Returns whether `anchor` can be removed without a visible change. */
function isRedundant(before: Anchor, anchor: Anchor, after: Anchor): boolean {
  const { x, y } = anchor;
  if (hasHandle(anchor, 'i') || hasHandle(anchor, 'o') || hasHandle(before, 'o')) return false;
  if (isSame(x - before.x, y - before.y)) return true;
  if (hasHandle(after, 'i')) return false;
  const [dx, dy] = [after.x - before.x, after.y - before.y];
  const length = Math.hypot(dx, dy);
  if (length < SAME) return false;
  const beside = Math.abs((x - before.x) * dy - (y - before.y) * dx) / length;
  const along = ((x - before.x) * dx + (y - before.y) * dy) / (length * length);
  return beside < ON_LINE && along > -1e-9 && along < 1 + 1e-9;
}

function hasHandle(anchor: Anchor, side: 'i' | 'o'): boolean {
  return !isSame(anchor[`${side}x`] - anchor.x, anchor[`${side}y`] - anchor.y);
}

function isSame(dx: number, dy: number): boolean {
  return Math.abs(dx) < SAME && Math.abs(dy) < SAME;
}
