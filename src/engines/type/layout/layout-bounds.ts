import type { TextNode } from '../../../core/document/node';
import { subpathBounds } from '../../../core/geometry/curves';
import { applyMatrix } from '../../../core/geometry/matrix';
import type { Point, Rect } from '../../../core/geometry/types';
import { hasAreaShape } from './area-shape';
import type { TextLayout } from './layout-types';
import { placedGlyphs } from './placed-glyphs';

/** Returns the bounding box of a layout in the node's own coordinates, before its transform. */
export function textLayoutBounds(layout: TextLayout): Rect {
  const { node } = layout;
  const points: Point[] = [];
  if (layout.kind === 'area') return areaFrameBounds(node, layout.vertical);
  if (layout.kind === 'path') {
    const path = subpathBounds(node.pathAnchors ?? [], !!node.pathClosed);
    if (path) points.push({ x: path.x, y: path.y }, { x: path.x + path.w, y: path.y + path.h });
    for (const { i, m, w } of placedGlyphs(layout)) {
      addBox(points, (x, y) => applyMatrix(m, x, y), 0, w, -layout.chars.asc[i], layout.chars.desc[i]);
    }
  } else {
    for (const line of layout.lines) {
      let from = Math.min(line.x, line.x + line.width);
      let to = Math.max(line.x, line.x + line.width);
      for (const extra of line.extras ?? []) {
        from = Math.min(from, extra.u);
        to = Math.max(to, extra.u + extra.w);
      }
      addBox(points, layout.toLocal, from, to, line.y - line.asc, line.y + line.desc);
    }
  }
  if (!points.length) {
    const { x, y } = layout.toLocal(0, 0);
    return { x, y: y - layout.ascent, w: 0, h: layout.ascent + layout.descent };
  }
  return boxOf(points);
}

/** Returns the bounding box of an area frame, which doesn't depend on its text. */
export function areaFrameBounds(node: TextNode, vertical = !!node.vertical): Rect {
  const shape = hasAreaShape(node) && !vertical ? subpathBounds(node.areaPath, true) : null;
  return shape ?? { x: node.x, y: node.y, w: node.width, h: node.height };
}

function addBox(
  points: Point[],
  map: (x: number, y: number) => Point,
  x0: number,
  x1: number,
  y0: number,
  y1: number,
): void {
  points.push(map(x0, y0), map(x1, y0), map(x1, y1), map(x0, y1));
}

function boxOf(points: readonly Point[]): Rect {
  let [x0, y0, x1, y1] = [points[0].x, points[0].y, points[0].x, points[0].y];
  for (const { x, y } of points) {
    if (x < x0) x0 = x;
    if (x > x1) x1 = x;
    if (y < y0) y0 = y;
    if (y > y1) y1 = y;
  }
  return { x: x0, y: y0, w: x1 - x0, h: y1 - y0 };
}
