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

/**
 * Converts between the stored points of a path and their visible positions on the page, for example on a
 * perspective plane.
 */
export interface SeenPoints {
  onPage(x: number, y: number): Point;
  /** Returns null where the path can't be visible. */
  fromPage(x: number, y: number): Point | null;
}

/** Returns the conversion for paths that are displayed elsewhere than they are stored. Set by a feature. */
export const seenPoints: { of?(doc: Document, id: string): SeenPoints | null } = {};

/** Returns the paths with only some or no anchors selected. Transforms move only their selected anchors. */
export function partlySelectedPaths(editor: Editor): PathNode[] {
  return [...editor.anchors.keys()]
    .filter(id => editor.isPartiallySelected(id))
    .flatMap(id => editablePath(editor.doc.get(id)) ?? []);
}

/**
 * Like `partlySelectedPaths`, plus the paths that are displayed elsewhere than they are stored. Page
 * transforms have to convert their points.
 */
export function pathsByPoints(editor: Editor): PathNode[] {
  return [...editor.anchors.keys()]
    .filter(id => editor.isPartiallySelected(id) || seenPoints.of?.(editor.doc, id))
    .flatMap(id => editablePath(editor.doc.get(id)) ?? []);
}

/**
 * Transforms the selected points of `paths`, starting from these records. With `onPage`, the matrix applies
 * to visible positions, otherwise to stored coordinates. Must run inside a transaction.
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

/**
 * Transforms the visible position of an anchor. Returns the anchor unchanged if it would become invisible.
 */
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

/**
 * Returns the bounding box of the selected points and wholly selected objects, or null if no single points
 * are selected.
 */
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

/**
 * Returns true if size and position refer to the selected points, and not to the bounding box of the objects.
 */
export function measuresPoints(editor: Editor): boolean {
  return editor.anchors.size > 0 && !editor.toolsInHand().some(tool => tool.showsBoundingBox);
}

/** Returns the frame that measurements of the selection refer to, including the progress of a drag. */
export function measuredFrame(editor: Editor): Frame | null {
  const bounds = measuresPoints(editor) && selectedPointsBounds(editor);
  const frame = bounds ? { ...bounds, angle: 0 } : editor.selectionFrame();
  const matrix = draggedBy(editor);
  if (!frame || !matrix) return frame;
  const angle = angleThroughMatrix(frame.angle, matrix);
  const inFrame = multiplyMatrix(multiplyMatrix(rotateMatrix(-angle), matrix), rotateMatrix(frame.angle));
  return { ...transformRectBounds(frame, inFrame), angle };
}

/**
 * Returns the matrix of a drag that is previewed as a moved picture, while the document is still unchanged.
 */
export function draggedBy(editor: Editor): Matrix | null {
  const { dragPreview } = editor;
  return dragPreview?.ids.has(editor.topSelection()[0]) ? dragPreview.matrix : null;
}
