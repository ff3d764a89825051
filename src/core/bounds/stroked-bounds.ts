import { nodeArrowheadPaths } from '../../engines/paint/arrowheads';
import type { DocumentView } from '../document/document-view';
import type { CompoundNode, Node, PathNode } from '../document/node';
import type { PaintedSubpath } from '../document/styled-outlines';
import { subpathsBounds, transformAnchors } from '../geometry/curves';
import { strokeReach } from '../geometry/stroke-reach';
import type { Matrix, Rect, Subpath } from '../geometry/types';
import { pathAlong } from '../live/line-after-effects';
import { effectSubpaths } from '../live/path-effects';
import { unionRect } from './rects';

/**
 * Returns the bounds of a path including its stroke and arrowheads. `turn` maps the document to another
 * space.
 */
export function strokedBounds(
  doc: DocumentView,
  node: PathNode | CompoundNode,
  turn: Matrix | null = null,
): Rect | null {
  const placed = <S extends Subpath>(subpaths: S[]): S[] =>
    turn ? subpaths.map(each => ({ ...each, anchors: transformAnchors(each.anchors, turn) })) : subpaths;
  const subpaths = placed(effectSubpaths(doc, node));
  let bounds = subpathsBounds(subpaths);
  for (const subpath of subpaths) {
    const line = lineStyle(node, subpath);
    if (line) bounds = unionRect(bounds, strokeReach(subpath, line));
  }
  if (!node.arrowStart && !node.arrowEnd) return bounds;
  const arrowheads = subpaths.flatMap(subpath =>
    nodeArrowheadPaths({ ...pathAlong(node, [subpath]), ...subpath.paint } as Node),
  );
  return unionRect(bounds, subpathsBounds(arrowheads));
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
