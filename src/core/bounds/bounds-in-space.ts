import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { subpathBounds, transformAnchors } from '../geometry/curves';
import { multiplyMatrix } from '../geometry/matrix';
import type { Matrix, Rect } from '../geometry/types';
import { localBounds, sharedBounds } from './node-bounds';
import { transformRectBounds, unionRect } from './rects';

/** The geometric bounds of a node in another space, such as a turned one; `matrix` leads there from the document. */
export function boundsInSpace(
  doc: DocumentView,
  node: Node | null | undefined,
  matrix: Readonly<Matrix>,
): Rect | null {
  if (!node) return null;
  if (node.type === 'path') return subpathBounds(transformAnchors(node.anchors, matrix), node.closed);
  if (node.type === 'image')
    return transformRectBounds(localBounds(node), multiplyMatrix(matrix, node.transform));
  if (node.children)
    return node.children.reduce<Rect | null>(
      (sum, id) => unionRect(sum, boundsInSpace(doc, doc.get(id), matrix)),
      null,
    );
  const box = sharedBounds(doc, node, 'geometric');
  return box && transformRectBounds(box, matrix);
}
