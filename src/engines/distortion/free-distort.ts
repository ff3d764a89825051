import type { Point, Rect, Subpath } from '../../core/geometry/types';
import { distortSubpaths, type PointMapping } from './distort-subpaths';
import { UNIT_SQUARE_CORNERS } from './effect-options';

/** Distorts outlines by moving the corners of their bounding box. */
export function freeDistortSubpaths<S extends Subpath>(
  subpaths: S[],
  { corners }: { corners: readonly Readonly<Point>[] },
  bounds: Rect,
): S[] {
  const isAtHome = ({ x, y }: Point, i: number) =>
    Math.abs(x - UNIT_SQUARE_CORNERS[i].x) < 1e-9 && Math.abs(y - UNIT_SQUARE_CORNERS[i].y) < 1e-9;
  if (corners.length !== 4 || corners.every(isAtHome)) return subpaths;
  return distortSubpaths(subpaths, bilinearCornerMap(corners, bounds), { tolerance: 0.05 });
}

/**
 * Returns a mapping that moves the corners of a box to the given positions, as fractions of its size, and
 * interpolates everything else.
 */
export function bilinearCornerMap(corners: readonly Readonly<Point>[], { x, y, w, h }: Rect): PointMapping {
  const [a, b, c, d] = corners.map(corner => ({ x: x + corner.x * w, y: y + corner.y * h }));
  const width = w || 1e-9;
  const height = h || 1e-9;
  return (px, py, to) => {
    const s = (px - x) / width;
    const t = (py - y) / height;
    const topX = a.x + (b.x - a.x) * s;
    const topY = a.y + (b.y - a.y) * s;
    to.x = topX + (d.x + (c.x - d.x) * s - topX) * t;
    to.y = topY + (d.y + (c.y - d.y) * s - topY) * t;
  };
}
