import { isPathOrCompound } from '../document/appearance';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { subpathsBounds, transformAnchors } from '../geometry/curves';
import { multiplyMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import { effectSubpaths } from '../live/path-effects';
import { localBounds, sharedBounds } from './node-bounds';
import { transformRectBounds, unionRect } from './rects';

/**
 * Returns the bounds of a node's outline after effects in another space, such as a rotated one. `matrix` maps
 * the document to it.
 */
export function boundsInSpace(
  doc: DocumentView,
  node: Node | null | undefined,
  matrix: Readonly<Matrix>,
): Rect | null {
  if (!node) return null;
  if (isPathOrCompound(node))
    return subpathsBounds(
      effectSubpaths(doc, node).map(each => ({ ...each, anchors: transformAnchors(each.anchors, matrix) })),
    );
  if (node.type === 'image' || node.type === 'text')
    return transformRectBounds(localBounds(node), multiplyMatrix(matrix, node.transform));
  if (node.children)
    return node.children.reduce<Rect | null>(
      (sum, id) => unionRect(sum, boundsInSpace(doc, doc.get(id), matrix)),
      null,
    );
  const box = sharedBounds(doc, node, 'geometric');
  return box && transformRectBounds(box, matrix);
}
