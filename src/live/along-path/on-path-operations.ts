import { geometricBounds } from '../../core/bounds/node-bounds';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { NodeStates } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { applyMatrix, translateMatrix } from '../../core/geometry/matrix';
import { gatherInto } from '../../editing/operations/selected-objects';
import { onPathPlacements } from './on-path-artwork';
import {
  isOnPath,
  type OnPathNode,
  type OnPathOptions,
  type OnPathRecord,
  onPathOptionsOf,
} from './on-path-options';

/** The functions that change the document must run inside a transaction. */

/** Places objects along one of them, a path. Returns the new group's id; null if there are no others. */
export function attachToPath(
  editor: Editor,
  ids: readonly string[],
  path: string,
  options: Partial<OnPathOptions> = {},
): string | null {
  const { doc } = editor;
  const objects = doc.sortByPaintOrder(ids).filter(id => doc.has(id));
  if (objects.length < 2 || !objects.includes(path)) return null;
  const live: OnPathRecord = { kind: 'onPath', path, ...onPathOptionsOf(options) };
  const inOrder = [path, ...objects.filter(id => id !== path)];
  return gatherInto(editor, createGroup([], { live }), objects, inOrder);
}

/** Moves the objects to their visible positions before the group is dissolved. */
export function keepPlaces(doc: Document, group: Node): void {
  if (!isOnPath(group)) return;
  for (const { node, matrix } of onPathPlacements(doc, group))
    if (matrix) transformNodes(doc, [node.id], matrix);
}

/**
 * At the end of a transaction, moves the stored objects of changed groups to their visible positions, so that
 * their bounding boxes and anchors appear there during editing.
 */
export function bringToPlaces(doc: Document, before: NodeStates): void {
  const seen = new Set<string>();
  const groups: OnPathNode[] = [];
  for (const id of before.keys())
    for (let up = doc.get(id); up && !seen.has(up.id); up = doc.get(up.parent ?? '')) {
      seen.add(up.id);
      if (isOnPath(up)) groups.push(up);
    }
  for (const group of groups)
    for (const { node, matrix } of onPathPlacements(doc, group)) {
      const bounds = matrix && geometricBounds(doc, node);
      if (!bounds) continue;
      const [x, y] = [bounds.x + bounds.w / 2, bounds.y + bounds.h / 2];
      const place = applyMatrix(matrix, x, y);
      if (Math.hypot(place.x - x, place.y - y) > 1e-6)
        transformNodes(doc, [node.id], translateMatrix(place.x - x, place.y - y));
    }
}
