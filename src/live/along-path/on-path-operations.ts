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

/** These change the document inside a transaction that the caller has opened. */

/** Has objects stand along one of them, a path; answers the new group, or null where there is nothing to place. */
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

/** Has the objects of a group stay where they are shown when it is no more. */
export function keepPlaces(doc: Document, group: Node): void {
  if (!isOnPath(group)) return;
  for (const { node, matrix } of onPathPlacements(doc, group))
    if (matrix) transformNodes(doc, [node.id], matrix);
}

/**
 * At the end of a step, moves the objects of changed groups themselves to where they show: whoever edits them then finds
 * their frames and anchors there.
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
