import type { Editor } from '../../core/editor/editor';
import type { DrawingPlane } from '../../tools/drawing/drawing-plane';
import { docPerspectiveGrid } from './document-grid';
import { createPerspectiveGroup } from './perspective-group';
import { gridPlaneFrame, planeScaleAt, unprojectToPlane } from './plane-frame';
import { nearestLine } from './snap-to-cells';
import { ensureStoredGrid } from './store-grid';
import { activePlane, perspectiveViewState } from './view-state';

/** Makes shape tools draw on the active plane. Each shape gets its own perspective group. */
export function perspectiveDrawPlane(editor: Editor): DrawingPlane | null {
  const plane = activePlane(editor);
  if (!plane) return null;
  const grid = docPerspectiveGrid(editor.doc);
  const offset = grid.planes[plane];
  const frame = gridPlaneFrame(grid, plane, offset);
  return {
    toPlane(x, y) {
      const at = unprojectToPlane(frame, x, y);
      if (!at || !perspectiveViewState(editor).snap) return at;
      const reach = 6 / editor.view.zoom / Math.max(1e-6, planeScaleAt(frame, at.x, at.y));
      return {
        x: nearestLine(at.x, grid.ox, grid.cell, reach) ?? at.x,
        y: nearestLine(at.y, grid.oy, grid.cell, reach) ?? at.y,
      };
    },
    insert(doc, node, layerId, descendants) {
      ensureStoredGrid(doc);
      const group = createPerspectiveGroup(grid, plane, offset, [node.id]);
      doc.insert(group, layerId, undefined, [...descendants, { ...node, parent: group.id }]);
      return group.id;
    },
  };
}
