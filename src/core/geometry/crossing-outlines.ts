import { flattenSubpath } from './curves';
import type { Anchor, Point } from './types';

/** Longer outlines are assumed to cross themselves. */
const MOST_EDGES = 2000;

/** Whether a closed outline crosses itself, so that the fill rule matters. */
export function crossesItself(anchors: readonly Anchor[]): boolean {
  if (anchors.length < 3 && anchors.every(({ x, y, ox, oy }) => x === ox && y === oy)) return false;
  const points = flattenSubpath(anchors, true, 0.1);
  const count = points.length - 1;
  if (count > MOST_EDGES) return true;
  for (let i = 0; i < count; i++)
    for (let k = i + 2; k < count; k++)
      if (!(i === 0 && k === count - 1) && cross(points[i], points[i + 1], points[k], points[k + 1]))
        return true;
  return false;
}

function cross(a: Point, b: Point, c: Point, d: Point): boolean {
  return side(a, b, c) * side(a, b, d) < 0 && side(c, d, a) * side(c, d, b) < 0;
}

/** Positive if `p` is on one side of the line, negative if it is on the other. */
function side(from: Point, to: Point, p: Point): number {
  return (to.x - from.x) * (p.y - from.y) - (to.y - from.y) * (p.x - from.x);
}
