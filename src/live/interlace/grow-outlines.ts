import { signedArea, subpathsBounds } from '../../core/geometry/curves';
import type { Anchor, Point, Subpath } from '../../core/geometry/types';

/** The maximum distance in points, and as a fraction of the shorter side for small areas. */
const MOST = 1;
const MOST_OF_SIDE = 0.1;
/** Limits how far sharp corners are moved, as a multiple of the distance for straight edges. */
const LONGEST_MITER = 4;

/** Expands closed outlines slightly, which hides the edges of the objects below at the border of a zone. */
export function grownOutlines(subpaths: readonly Subpath[]): Subpath[] {
  const bounds = subpathsBounds(subpaths);
  if (!bounds) return [...subpaths];
  const areas = subpaths.map(({ anchors }) => signedArea(anchors));
  const largest = areas.reduce((most, area) => (Math.abs(area) > Math.abs(most) ? area : most), 0);
  // Holes have the opposite direction, so they get smaller.
  const by = Math.sign(largest) * Math.min(MOST, MOST_OF_SIDE * Math.min(bounds.w, bounds.h));
  return subpaths.map(({ anchors }) => ({ anchors: grown(anchors, by), closed: true }));
}

function grown(anchors: readonly Anchor[], by: number): Anchor[] {
  return anchors.map((anchor, i) => {
    const before = anchors.at(i - 1)!;
    const after = anchors[(i + 1) % anchors.length];
    const { x, y, ix, iy, ox, oy } = anchor;
    const from = direction([x, y], [ix, iy], [before.ox, before.oy], [before.x, before.y]);
    const to = direction([x, y], [ox, oy], [after.ix, after.iy], [after.x, after.y]);
    // `from` points back along the path, so reverse it.
    const [n1, n2] = [normal({ x: -from.x, y: -from.y }), normal(to)];
    const scale = Math.min(LONGEST_MITER, 1 / Math.max(1e-6, 1 + n1.x * n2.x + n1.y * n2.y)) * by;
    const [dx, dy] = [(n1.x + n2.x) * scale, (n1.y + n2.y) * scale];
    return { ...anchor, x: x + dx, y: y + dy, ix: ix + dx, iy: iy + dy, ox: ox + dx, oy: oy + dy };
  });
}

type Place = readonly [x: number, y: number];

/** Returns the direction from a point to the first of the others that isn't at the same position. */
function direction([x, y]: Place, ...others: readonly Place[]): Point {
  for (const [px, py] of others) {
    const length = Math.hypot(px - x, py - y);
    if (length > 1e-6) return { x: (px - x) / length, y: (py - y) / length };
  }
  return { x: 0, y: 0 };
}

const normal = ({ x, y }: Point): Point => ({ x: y, y: -x });
