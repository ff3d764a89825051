import { sharedBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import {
  addBoxPoints,
  type SnapContext,
  type SnapPoint,
  SnapPointIndex,
} from '../../editing/gestures/snap-points';
import { objectsIn } from '../../editing/operations/layer-objects';

const MOST_POINTS = 4000;

const NOTHING: ReadonlySet<string> = new Set();

/**
 * Returns the snap targets of artboards: other artboards, guides, and the bounds of objects that don't move
 * with them.
 */
export function artboardSnapContext(
  { doc, view, viewOptions }: Editor,
  boardId: string | null,
  moving: ReadonlySet<string> | ReadonlyMap<string, unknown> = NOTHING,
): SnapContext {
  const points: SnapPoint[] = [];
  for (const board of doc.artboards) if (board.id !== boardId) addBoxPoints(points, board, 'artboard');
  const visible = view.visibleRect(view.width / 2);
  for (const node of objectsIn(doc, doc.root, layer => !layer.hidden)) {
    if (points.length > MOST_POINTS) break;
    if (node.hidden || moving.has(node.id)) continue;
    const bounds = sharedBounds(doc, node, 'geometric');
    if (bounds && rectsIntersect(bounds, visible)) addBoxPoints(points, bounds, 'bounds');
  }
  return { index: new SnapPointIndex(points), guides: viewOptions.guides ? doc.root.guides : [] };
}
