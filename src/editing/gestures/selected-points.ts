import { idsBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { transformAnchors } from '../../core/geometry/curves';
import type { Frame, Matrix, Rect } from '../../core/geometry/types';
import { editablePath } from '../../engines/type/layout/editable-path';
import { reshapePath } from './reshape-path';

/** The paths of which some anchors, or none, are selected: transforms leave the others where they are. */
export function partlySelectedPaths(editor: Editor): PathNode[] {
  return [...editor.anchors.keys()]
    .filter(id => editor.isPartiallySelected(id))
    .flatMap(id => editablePath(editor.doc.get(id)) ?? []);
}

/** Moves the selected points of paths through a matrix, counted from the given records, inside a transaction. */
export function transformPoints(
  doc: Document,
  paths: readonly PathNode[],
  selected: (id: string) => ReadonlySet<number>,
  matrix: Readonly<Matrix>,
): void {
  for (const path of paths) {
    const indexes = selected(path.id);
    const moved = transformAnchors(path.anchors, matrix);
    reshapePath(
      doc,
      path,
      path.anchors.map((anchor, i) => (indexes.has(i) ? moved[i] : anchor)),
    );
  }
}

/** The box of the selected points and of all that is selected as a whole; null where no single points are selected. */
export function selectedPointsBounds(editor: Editor): Rect | null {
  const paths = partlySelectedPaths(editor);
  if (!paths.length) return null;
  const apart = new Set(paths.map(({ id }) => id));
  const whole = editor.topSelection().filter(id => !apart.has(id));
  let bounds = whole.length ? idsBounds(editor.doc, whole) : null;
  for (const { id, anchors } of paths)
    for (const i of editor.selectedAnchors(id))
      bounds = unionRect(bounds, { x: anchors[i].x, y: anchors[i].y, w: 0, h: 0 });
  return bounds;
}

/** Whether size and place mean the selected points, and not the box that the tool in hand shows around the objects. */
export function measuresPoints(editor: Editor): boolean {
  return editor.anchors.size > 0 && !editor.toolsInHand().some(tool => tool.showsBoundingBox);
}

/** The frame by which the selection is measured: that of the selected points where these are meant. */
export function measuredFrame(editor: Editor): Frame | null {
  const bounds = measuresPoints(editor) && selectedPointsBounds(editor);
  return bounds ? { ...bounds, angle: 0 } : editor.selectionFrame();
}
