import { signedArea, subpathsBounds } from '../../core/geometry/curves';
import type { Anchor, Point, Subpath } from '../../core/geometry/types';

/** In points, and as a share of the shorter side of small areas. */
const MOST = 1;
const MOST_OF_SIDE = 0.1;
/** How much further out a sharp corner goes than a straight edge. */
const LONGEST_MITER = 4;

/**
 * Closed outlines a hair's breadth further out. A zone ends where the edges of its objects are: cut off exactly there, these
 * would show as thin lines.
 */
export function grownOutlines(subpaths: readonly Subpath[]): Subpath[] {
  const bounds = subpathsBounds(subpaths);
  if (!bounds) return [...subpaths];
  const areas = subpaths.map(({ anchors }) => signedArea(anchors));
  const largest = areas.reduce((most, area) => (Math.abs(area) > Math.abs(most) ? area : most), 0);
  // Holes run the other way round, and get smaller.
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
    // It comes in from where it looks back to.
    const [n1, n2] = [normal({ x: -from.x, y: -from.y }), normal(to)];
    const scale = Math.min(LONGEST_MITER, 1 / Math.max(1e-6, 1 + n1.x * n2.x + n1.y * n2.y)) * by;
    const [dx, dy] = [(n1.x + n2.x) * scale, (n1.y + n2.y) * scale];
    return { ...anchor, x: x + dx, y: y + dy, ix: ix + dx, iy: iy + dy, ox: ox + dx, oy: oy + dy };
  });
}

type Place = readonly [x: number, y: number];

/** The direction from a place to the first of others that lies elsewhere. */
function direction([x, y]: Place, ...others: readonly Place[]): Point {
  for (const [px, py] of others) {
    const length = Math.hypot(px - x, py - y);
    if (length > 1e-6) return { x: (px - x) / length, y: (py - y) / length };
  }
  return { x: 0, y: 0 };
}

const normal = ({ x, y }: Point): Point => ({ x: y, y: -x });
