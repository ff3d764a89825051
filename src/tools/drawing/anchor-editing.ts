import { sharedBounds } from '../../core/bounds/node-bounds';
import { inflateRect, pointInRect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { nearestOnSubpath } from '../../core/geometry/curves';
import { anchorOnOutline } from '../../core/geometry/insert-on-outline';
import type { Point } from '../../core/geometry/types';
import { pathsInRect } from '../../editing/gestures/paths-in-rect';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { removeObject } from '../../editing/operations/selected-objects';
import { editablePath } from '../../engines/type/layout/editable-path';

/** A position on the outline of a path. */
export type PathPlace = NonNullable<ReturnType<typeof nearestOnSubpath>>;

/** Returns the selected, unlocked paths, without those in selected groups. */
export function selectedEditablePaths({ doc, selection }: Editor): PathNode[] {
  const paths: PathNode[] = [];
  for (const id of selection) {
    const node = doc.get(id);
    if (node?.type === 'path' && !doc.isLocked(id)) paths.push(node);
  }
  return paths;
}

/** Returns the paths that selected texts follow or fill. */
export function selectedTextPaths({ doc, selection }: Editor): PathNode[] {
  const texts = [...selection].filter(id => doc.get(id)?.type === 'text' && !doc.isLocked(id));
  return texts.flatMap(id => editablePath(doc.get(id)) ?? []);
}

/**
 * Returns true if a point is inside the bounding box of a path or at most `distance` away, in document
 * points.
 */
export function isAtBox(doc: Document, path: PathNode, point: Point, distance: number): boolean {
  const box = sharedBounds(doc, path, 'geometric');
  return !!box && pointInRect(point, inflateRect(box, distance));
}

/** Returns the editable paths whose bounding boxes are within `pixels` of a point, bottom to top. */
export function editablePathsNear(editor: Editor, { x, y }: Point, pixels: number): PathNode[] {
  const distance = pixels * editor.view.unit;
  const around = { x: x - distance, y: y - distance, w: 2 * distance, h: 2 * distance };
  return pathsInRect(editor, around, { pointer: { x, y } });
}

/** Adds an anchor to a path without changing its shape. Returns the index of the anchor. */
export function addAnchorPoint(editor: Editor, path: PathNode, place: PathPlace): number {
  const { doc } = editor;
  const { anchors, index, indexOf } = anchorOnOutline(path.anchors, path.closed, place);
  doc.transact('Add Anchor Point', () => {
    reshapePath(doc, path, anchors);
    renumberSelection(editor, path.id, indexOf);
  });
  return index;
}

/** Deletes an anchor. Deletes the whole path if only a single point would remain. */
export function deleteAnchorPoint(editor: Editor, path: PathNode, index: number): void {
  const { doc } = editor;
  doc.transact('Delete Anchor Point', () => {
    if (path.anchors.length < 3) {
      removeObject(editor, path.id);
      return;
    }
    reshapePath(doc, path, path.anchors.toSpliced(index, 1));
    editor.anchors.get(path.id)?.delete(index);
    renumberSelection(editor, path.id, selected => (selected > index ? selected - 1 : selected));
  });
}

/** Keeps the same anchors selected after anchors before them were added or removed. */
function renumberSelection({ anchors }: Editor, id: string, renumber: (index: number) => number): void {
  const selected = anchors.get(id);
  if (selected) anchors.set(id, new Set([...selected].map(renumber)));
}
