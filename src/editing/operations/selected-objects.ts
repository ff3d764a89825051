import { clippingPathId } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isLiveNode } from '../../core/live/live-kinds';
import { placeAbove } from '../gestures/placement';
import { removeEmptyContainers } from '../gestures/remove-empty-containers';

/**
 * Returns the objects that commands on whole objects apply to, bottom to top. Members of a compound path are
 * replaced by the compound path, since they have no appearance or position of their own.
 */
export function selectedObjects(editor: Editor): string[] {
  const { doc } = editor;
  const objects = editor.topSelection().map(id => {
    const parent = doc.parentOf(id);
    return parent?.type === 'compound' ? parent.id : id;
  });
  return [...new Set(objects)];
}

/**
 * Moves objects, or only the given parts of them, into a new container at the position of the topmost one.
 * `ids` are ordered bottom to top. Returns the id of the container.
 */
export function gatherInto(
  editor: Editor,
  container: Node,
  ids: readonly string[],
  parts: readonly string[] = ids,
): string {
  const { doc, isolation } = editor;
  const place = placeAbove(doc, ids.at(-1)!, new Set(ids));
  if (!place) throw new Error('The objects stand nowhere');
  const { id } = doc.insert(container, place.parentId, place.index);
  moveObjects(doc, parts, id, isolation);
  keepClipping(doc, place.parentId, id);
  if (isLiveNode(doc.get(id))) handUpWrap(doc, parts, id);
  return id;
}

/** If all objects have text wrap, moves it to the object that replaces them. */
export function handUpWrap(doc: Document, ids: readonly string[], to: string): void {
  const wraps = ids.flatMap(id => doc.get(id)?.textWrap ?? []);
  if (!wraps.length || wraps.length < ids.length) return;
  doc.update(to, { textWrap: wraps[0] });
  for (const id of ids) doc.update(id, { textWrap: undefined });
}

/** Moves objects to the top of a container and removes groups that become empty. */
export function moveObjects(
  doc: Document,
  ids: readonly string[],
  containerId: string,
  isolation: string | null,
): void {
  const parents = parentsOf(doc, ids);
  for (const id of ids) stopClipping(doc, id);
  doc.moveAll(ids, containerId);
  removeEmptyContainers(doc, parents, isolation);
}

/**
 * Deletes objects and groups that become empty. A clip group whose clipping path is deleted stops clipping.
 */
export function removeObjects({ doc, isolation }: Editor, ids: readonly string[]): void {
  const parents = parentsOf(doc, ids);
  for (const id of ids) stopClipping(doc, id);
  doc.removeAll(ids);
  removeEmptyContainers(doc, parents, isolation);
}

export function removeObject(editor: Editor, id: string): void {
  removeObjects(editor, [id]);
}

function parentsOf(doc: Document, ids: readonly string[]): Set<string> {
  return new Set(ids.flatMap(id => doc.get(id)?.parent ?? []));
}

/**
 * Must be called before a clipping path leaves its group. Otherwise the object below would become the
 * clipping path.
 */
export function stopClipping(doc: Document, id: string): void {
  const parent = doc.parentOf(id);
  if (parent && clippingPathId(parent) === id) doc.update(parent.id, { clip: false });
}

/** If the whole contents of a clip group moved into a new group, the new group clips instead. */
function keepClipping(doc: Document, parentId: string, id: string): void {
  const parent = doc.get(parentId);
  if (!parent || clippingPathId(parent) !== id || parent.children!.length > 1) return;
  doc.update(parentId, { clip: false });
  if (doc.get(id)?.type === 'group') doc.update(id, { clip: true });
}
