import { idsBounds } from '../../core/bounds/node-bounds';
import { angleThroughMatrix, transformRectBounds, unionRect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { transformAnchors } from '../../core/geometry/curves';
import { applyMatrix, multiplyMatrix, rotateMatrix } from '../../core/geometry/matrix';
import type { Anchor, Frame, Matrix, Point, Rect } from '../../core/geometry/types';
import { editablePath } from '../../engines/type/layout/editable-path';
import { reshapePath } from './reshape-path';

/** How the points of a path lie on the page that is kept otherwise than it is seen, as on a plane in perspective. */
export interface SeenPoints {
  onPage(x: number, y: number): Point;
  /** Null where nothing of the path can be seen. */
  fromPage(x: number, y: number): Point | null;
}

/** A feature answers it for such paths, so that they are measured and transformed as they are seen. */
export const seenPoints: { of?(doc: Document, id: string): SeenPoints | null } = {};

/** The paths of which some anchors, or none, are selected: transforms leave the others where they are. */
export function partlySelectedPaths(editor: Editor): PathNode[] {
  return [...editor.anchors.keys()]
    .filter(id => editor.isPartiallySelected(id))
    .flatMap(id => editablePath(editor.doc.get(id)) ?? []);
}

/** The same, and paths that are seen elsewhere than they lie: a transform of the page has to go through their points. */
export function pathsByPoints(editor: Editor): PathNode[] {
  return [...editor.anchors.keys()]
    .filter(id => editor.isPartiallySelected(id) || seenPoints.of?.(editor.doc, id))
    .flatMap(id => editablePath(editor.doc.get(id)) ?? []);
}

/**
 * Moves the selected points of paths through a matrix, counted from the given records, inside a transaction. It is one of
 * the page, or else of the coordinates in which the paths are kept.
 */
export function transformPoints(
  doc: Document,
  paths: readonly PathNode[],
  selected: (id: string) => ReadonlySet<number>,
  matrix: Readonly<Matrix>,
  { onPage = true } = {},
): void {
  for (const path of paths) {
    const indexes = selected(path.id);
    const seen = onPage ? seenPoints.of?.(doc, path.id) : null;
    const moved = seen
      ? path.anchors.map(anchor => transformSeen(anchor, seen, matrix))
      : transformAnchors(path.anchors, matrix);
    reshapePath(
      doc,
      path,
      path.anchors.map((anchor, i) => (indexes.has(i) ? moved[i] : anchor)),
    );
  }
}

/** An anchor where it is seen after a transform of the page; one that would go out of sight stays. */
function transformSeen(anchor: Anchor, { onPage, fromPage }: SeenPoints, matrix: Readonly<Matrix>): Anchor {
  const through = (x: number, y: number) => {
    const from = onPage(x, y);
    const to = applyMatrix(matrix, from.x, from.y);
    return fromPage(to.x, to.y);
  };
  const at = through(anchor.x, anchor.y);
  const into = through(anchor.ix, anchor.iy);
  const out = through(anchor.ox, anchor.oy);
  return at && into && out ? { ...anchor, ...at, ix: into.x, iy: into.y, ox: out.x, oy: out.y } : anchor;
}

/** The box of the selected points and of all that is selected as a whole; null where no single points are selected. */
export function selectedPointsBounds(editor: Editor): Rect | null {
  const paths = pathsByPoints(editor);
  if (!paths.length) return null;
  const apart = new Set(paths.map(({ id }) => id));
  const whole = editor.topSelection().filter(id => !apart.has(id));
  let bounds = whole.length ? idsBounds(editor.doc, whole) : null;
  for (const { id, anchors } of paths) {
    const seen = seenPoints.of?.(editor.doc, id);
    for (const i of editor.selectedAnchors(id)) {
      const { x, y } = seen ? seen.onPage(anchors[i].x, anchors[i].y) : anchors[i];
      bounds = unionRect(bounds, { x, y, w: 0, h: 0 });
    }
  }
  return bounds;
}

/** Whether size and place mean the selected points, and not the box that the tool in hand shows around the objects. */
export function measuresPoints(editor: Editor): boolean {
  return editor.anchors.size > 0 && !editor.toolsInHand().some(tool => tool.showsBoundingBox);
}

/** The frame by which the selection is measured: that of the selected points where these are meant. */
export function measuredFrame(editor: Editor): Frame | null {
  const bounds = measuresPoints(editor) && selectedPointsBounds(editor);
  const frame = bounds ? { ...bounds, angle: 0 } : editor.selectionFrame();
  const matrix = draggedBy(editor);
  if (!frame || !matrix) return frame;
  const angle = angleThroughMatrix(frame.angle, matrix);
  const inFrame = multiplyMatrix(multiplyMatrix(rotateMatrix(-angle), matrix), rotateMatrix(frame.angle));
  return { ...transformRectBounds(frame, inFrame), angle };
}

/** Where a drag shows the selection, if it is of so many objects that the document follows at its end. */
export function draggedBy(editor: Editor): Matrix | null {
  const { dragPreview } = editor;
  return dragPreview?.ids.has(editor.topSelection()[0]) ? dragPreview.matrix : null;
}
