import { makeAnchor } from '../../../core/geometry/curves';
import type { Anchor, Matrix } from '../../../core/geometry/types';
import type { DxfPathBuilder } from '../curves/path-builder';

/** Maximum distance between the ends of a closed outline that are merged, in document points. */
const SAME = 1e-6;

/** Returns the anchors of an outline in document points; empty if a coordinate is infinite. */
export function anchorsOf({ items, closed }: DxfPathBuilder, matrix: Matrix): Anchor[] {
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
  if (!anchors.every(isFinitePlace)) return [];
  const first = anchors[0];
  const isRepeated = ({ x, y }: Anchor) => Math.hypot(x - first.x, y - first.y) <= SAME;
  while (closed && anchors.length > 1 && isRepeated(anchors[anchors.length - 1])) {
    const { x, y, ix, iy } = anchors.pop()!;
    // The last segment now ends at the first anchor.
    if (ix !== x || iy !== y) Object.assign(first, { ix, iy });
  }
  return anchors;
}

const isFinitePlace = ({ x, y, ix, iy, ox, oy }: Anchor) => Number.isFinite(x + y + ix + iy + ox + oy);
