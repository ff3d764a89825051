/*
 * Gathers a text's frame or path and its baselines into one `Path2D` in the node's own
 * coordinates, then strokes them together under the view and node transforms.
 */
import { hasAreaShape } from '../../engines/type/layout/area-shape';
import { layoutText } from '../../engines/type/layout/layout';
import type { TextNode } from '../document/node';
import type { View } from '../editor/view';
import { matrixScaleFactor, multiplyMatrix } from '../geometry/matrix';
import { withDocumentTransform } from './overlay-batch';
import { tracedPath } from './trace-path';

/** Draws the baselines of a text, and its frame or path. */
export function drawTextOutline(
  context: CanvasRenderingContext2D,
  view: View,
  node: TextNode,
  width: number,
): void {
  const layout = layoutText(node);
  const path = new Path2D();
  if (node.kind === 'area') {
    // A vertical text gets the plain rectangle even if it has an area shape.
    if (hasAreaShape(node) && !node.vertical)
      path.addPath(tracedPath([{ anchors: node.areaPath, closed: true }]));
    else path.rect(node.x, node.y, node.width, node.height);
  }
  if (layout.kind === 'path')
    path.addPath(tracedPath([{ anchors: node.pathAnchors ?? [], closed: !!node.pathClosed }]));
  else {
    for (const line of layout.lines) {
      const toLocal = line.toLocal ?? layout.toLocal;
      const start = toLocal(line.x, line.y);
      // An empty line still gets a mark: at x = 10, width 0 ends at 11, width 30 at 40.
      const end = toLocal(line.x + Math.max(line.width, 1), line.y);
      path.moveTo(start.x, start.y);
      path.lineTo(end.x, end.y);
    }
  }
  withDocumentTransform(context, view, () => {
    context.transform(...node.transform);
    // Dividing by the combined scale cancels zoom and node scaling: width 1 at scale 4 becomes
    // 0.25. A scale of 0 counts as 1, which avoids an infinite width.
    context.lineWidth = width / (matrixScaleFactor(multiplyMatrix(view.matrix, node.transform)) || 1);
    context.stroke(path);
  });
}
