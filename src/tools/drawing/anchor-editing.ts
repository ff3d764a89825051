import { sharedBounds } from '../../core/bounds/node-bounds';
import type { Document } from '../../core/document/document';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { insertAnchorAt, type nearestOnSubpath } from '../../core/geometry/curves';
import type { Point } from '../../core/geometry/types';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { childTable } from '../../core/render/child-table';
import { reshapePath } from '../base/reshape-path';
import { removeObject } from '../operations/selected-objects';

/** A place on the line of a path. */
export type PathPlace = NonNullable<ReturnType<typeof nearestOnSubpath>>;

/** The selected paths that can be edited; those in selected groups don't count. */
export function selectedEditablePaths({ doc, selection }: Editor): PathNode[] {
  const paths: PathNode[] = [];
  for (const id of selection) {
    const node = doc.get(id);
    if (node?.type === 'path' && !doc.isLocked(id)) paths.push(node);
  }
  return paths;
}

/** Whether a point lies in the box of a path or at most `distance` beside it, in document points. */
export function isAtBox(doc: Document, path: PathNode, { x, y }: Point, distance: number): boolean {
  const box = sharedBounds(doc, path, 'geometric');
  if (!box || x < box.x - distance || y < box.y - distance) return false;
  return x <= box.x + box.w + distance && y <= box.y + box.h + distance;
}

/** The paths in reach whose boxes come within `pixels` of a point, bottom to top. */
export function editablePathsNear(editor: Editor, { x, y }: Point, pixels: number): PathNode[] {
  const { doc, isolation, view } = editor;
  const distance = pixels * view.unit;
  const paths: PathNode[] = [];
  const search = (node: Node | undefined): void => {
    if (!node || node.hidden || node.locked) return;
    if (node.type === 'path') paths.push(node);
    const table = liveGeneratorOf(node)?.ownSpace ? null : childTable(doc, node);
    if (!table) return;
    const { boxes, nodes } = table;
    for (const slot of table.slotsAround(x, y)) {
      const k = 4 * slot;
      if (x < boxes[k] - distance || x > boxes[k + 2] + distance) continue;
      if (y < boxes[k + 1] - distance || y > boxes[k + 3] + distance) continue;
      search(nodes[slot]);
    }
  };
  if (isolation) search(doc.get(isolation));
  else for (const layer of doc.layers) search(layer);
  return paths;
}

/** Adds an anchor on the line of a path, which keeps its form, and answers its index. */
export function addAnchorPoint(editor: Editor, path: PathNode, { index, t }: PathPlace): number {
  const { doc } = editor;
  doc.transact('Add Anchor Point', () => {
    reshapePath(doc, path, insertAnchorAt(path.anchors, path.closed, index, t));
    renumberSelection(editor, path.id, selected => (selected > index ? selected + 1 : selected));
  });
  return index + 1;
}

/** Takes an anchor out of a path, and the path with it when nothing but a point would be left. */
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

/** Keeps the same anchors selected where others came or went before them. */
function renumberSelection({ anchors }: Editor, id: string, renumber: (index: number) => number): void {
  const selected = anchors.get(id);
  if (selected) anchors.set(id, new Set([...selected].map(renumber)));
}
