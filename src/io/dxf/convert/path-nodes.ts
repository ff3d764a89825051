import { makeAnchor } from '../../../core/geometry/curves';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Anchor, Matrix } from '../../../core/geometry/types';
import type { DxfPathBuilder } from '../curves/path-builder';

/** How far the ends of a closed outline may lie apart and still be one point, in document points. */
const SAME = 1e-6;

/** An outline in document points; none where a coordinate is beyond all numbers. */
export function anchorsOf({ items, closed }: DxfPathBuilder, matrix: Matrix): Anchor[] {
  const anchors: Anchor[] = [];
  for (const { c1, c2, p } of items) {
    const { x, y } = applyMatrix(matrix, p[0], p[1]);
    const anchor = makeAnchor(x, y);
    const before = anchors.at(-1);
    if (c1 && c2 && before) {
      ({ x: before.ox, y: before.oy } = applyMatrix(matrix, c1[0], c1[1]));
      ({ x: anchor.ix, y: anchor.iy } = applyMatrix(matrix, c2[0], c2[1]));
    }
    anchors.push(anchor);
  }
  if (!anchors.every(isFinitePlace)) return [];
  const first = anchors[0];
  const isRepeated = ({ x, y }: Anchor) => Math.hypot(x - first.x, y - first.y) <= SAME;
  while (closed && anchors.length > 1 && isRepeated(anchors[anchors.length - 1])) {
    const { x, y, ix, iy } = anchors.pop()!;
    // The last piece leads to the first anchor now.
    if (ix !== x || iy !== y) Object.assign(first, { ix, iy });
  }
  return anchors;
}

const isFinitePlace = ({ x, y, ix, iy, ox, oy }: Anchor) => Number.isFinite(x + y + ix + iy + ox + oy);
