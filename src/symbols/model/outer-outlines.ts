import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectCorners } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Point } from '../../core/geometry/types';

/**
 * Returns the outlines that can determine the bounds of the artwork at any rotation. All others are inside
 * the convex hull of the anchors. This is usually a small fraction.
 */
export function outerOutlines(doc: DocumentView, outlines: readonly Node[]): Node[] {
  const anchors = outlines.flatMap(node => (node.type === 'path' ? node.anchors : []));
  const hull = convexHull(anchors);
  if (hull.length < 3) return [...outlines];
  return outlines.filter(node => {
    const box = sharedBounds(doc, node, 'geometric');
    return !!box && rectCorners(box).some(corner => !isInside(hull, corner));
  });
}

/** Returns the corners of the convex hull of points, in order. */
function convexHull(points: readonly Point[]): Point[] {
  const sorted = points.toSorted((a, b) => a.x - b.x || a.y - b.y);
  const half = (list: readonly Point[]): Point[] => {
    const chain: Point[] = [];
    for (const point of list) {
      while (chain.length > 1 && side(chain.at(-2)!, chain.at(-1)!, point) <= 0) chain.pop();
      chain.push(point);
    }
    return chain.slice(0, -1);
  };
  return [...half(sorted), ...half(sorted.toReversed())];
}

function isInside(hull: readonly Point[], point: Point): boolean {
  return hull.every((corner, i) => side(corner, hull[(i + 1) % hull.length], point) > 0);
}

const side = (a: Point, b: Point, c: Point): number => (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
