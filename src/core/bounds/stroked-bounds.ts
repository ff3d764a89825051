import { nodeArrowheadPaths } from '../../engines/paint/arrowheads';
import type { DocumentView } from '../document/document-view';
import type { CompoundNode, Node, PathNode } from '../document/node';
import type { PaintedSubpath } from '../document/styled-outlines';
import { subpathsBounds, transformAnchors } from '../geometry/curves';
import { strokeReach } from '../geometry/stroke-reach';
import type { Matrix, Rect } from '../geometry/types';
import { pathAlong } from '../live/line-after-effects';
import { effectSubpaths, pathEffectOutset } from '../live/path-effects';
import { inflateRect, unionRect } from './rects';

/**
 * Returns the outlines of a path after its path effects, in another space if a matrix from the document leads
 * there.
 */
export function effectSubpathsIn(
  doc: DocumentView,
  node: Node,
  space: Readonly<Matrix> | null,
): PaintedSubpath[] {
  const subpaths = effectSubpaths(doc, node);
  return space
    ? subpaths.map(each => ({ ...each, anchors: transformAnchors(each.anchors, space) }))
    : subpaths;
}

/** Returns the bounds of a path including its stroke, its arrowheads and what path effects paint. */
export function strokedBounds(
  doc: DocumentView,
  node: PathNode | CompoundNode,
  space: Readonly<Matrix> | null = null,
): Rect | null {
  const subpaths = effectSubpathsIn(doc, node, space);
  let bounds = subpathsBounds(subpaths);
  for (const subpath of subpaths) {
    const line = lineStyle(node, subpath);
    if (line) bounds = unionRect(bounds, strokeReach(subpath, line));
  }
  if (node.arrowStart || node.arrowEnd) {
    const arrowheads = subpaths.flatMap(subpath =>
      nodeArrowheadPaths({ ...pathAlong(node, [subpath]), ...subpath.paint } as Node),
    );
    bounds = unionRect(bounds, subpathsBounds(arrowheads));
  }
  return bounds && inflateRect(bounds, pathEffectOutset(node, bounds));
}

/** Returns how a part of a path is stroked, or null if no stroke is visible outside its outline. */
function lineStyle(node: Node, { paint, closed }: PaintedSubpath) {
  const style = (paint ? { ...node, ...paint } : node) as Node;
  const { stroke, strokeWidth = 0, strokeAlign, strokeCap, strokeJoin, miterLimit } = style;
  // Strokes of open paths are always centered.
  const align = node.type === 'path' && !closed ? 'center' : strokeAlign;
  if (!stroke || !(strokeWidth > 0) || align === 'inside') return null;
  const reach = align === 'outside' ? strokeWidth : strokeWidth / 2;
  return { reach, cap: strokeCap, join: strokeJoin, miterLimit };
}
