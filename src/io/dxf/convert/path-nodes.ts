import {
  enclosesArea,
  hasInHandle,
  hasOutHandle,
  makeAnchor,
  subpathBounds,
} from '../../../core/geometry/curves';
import type { Anchor, Matrix, Subpath } from '../../../core/geometry/types';
import type { DxfPathBuilder } from '../curves/path-builder';

/** Maximum distance between the ends of an outline that count as one point, as a share of its size. */
const SAME = 1e-6;

/**
 * Returns an outline in document points, without anchors if a coordinate is infinite. One that ends where it
 * began is closed: many programs repeat the first point instead of saying so.
 */
export function outlineOf({ items, closed }: DxfPathBuilder, matrix: Matrix): Subpath {
  const [a, b, c, d, e, f] = matrix;
  const anchors: Anchor[] = [];
  for (const { c1, c2, p } of items) {
    const [x, y] = [a * p[0] + c * p[1] + e, b * p[0] + d * p[1] + f];
    const before = anchors.at(-1);
    if (c1 && c2 && before) {
      before.ox = a * c1[0] + c * c1[1] + e;
      before.oy = b * c1[0] + d * c1[1] + f;
      anchors.push(makeAnchor(x, y, a * c2[0] + c * c2[1] + e, b * c2[0] + d * c2[1] + f));
    } else anchors.push(makeAnchor(x, y));
  }
  if (!anchors.every(isFinitePlace)) return { anchors: [], closed };
  const { w, h } = subpathBounds(anchors, false)!;
  const [{ x, y }] = anchors;
  const isRepeated = (end: Anchor) => Math.hypot(end.x - x, end.y - y) <= SAME * Math.max(w, h);
  const loop = [...anchors];
  // A single curve that ends where it began needs both anchors.
  const fewest = hasOutHandle(loop[0]) ? 2 : 1;
  while (loop.length > fewest && isRepeated(loop[loop.length - 1])) {
    const end = loop.pop()!;
    // The last segment now ends at the first anchor.
    if (hasInHandle(end)) loop[0] = { ...loop[0], ix: end.ix, iy: end.iy };
  }
  const isLoop = closed || (isRepeated(anchors[anchors.length - 1]) && enclosesArea(loop));
  return { anchors: isLoop ? loop : anchors, closed: isLoop };
}

const isFinitePlace = ({ x, y, ix, iy, ox, oy }: Anchor) => Number.isFinite(x + y + ix + iy + ox + oy);
