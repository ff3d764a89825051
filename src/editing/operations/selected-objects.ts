import { clippingPathId } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isLiveNode } from '../../core/live/live-kinds';
import { placeAbove } from '../gestures/placement';
import { removeEmptyContainers } from '../gestures/remove-empty-containers';

/**
 * What commands on whole objects work on, bottom to top. Members of a compound path have neither look nor place of
 * their own, so that the compound path stands for them.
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
 * Moves objects, given bottom to top, or only the given parts of them, into a new container that takes the place of
 * the topmost one.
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

/** Text that flows around each of some objects flows around what shows them from now on. */
export function handUpWrap(doc: Document, ids: readonly string[], to: string): void {
  const wraps = ids.flatMap(id => doc.get(id)?.textWrap ?? []);
  if (!wraps.length || wraps.length < ids.length) return;
  doc.update(to, { textWrap: wraps[0] });
  for (const id of ids) doc.update(id, { textWrap: undefined });
}

/** Moves objects to the top of a container and clears away the groups that this empties. */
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

/** Deletes objects, and the groups that are empty without them. What they have clipped shows whole. */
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

/** To be called before a clipping path leaves its group, since the object below it would take over. */
export function stopClipping(doc: Document, id: string): void {
  const parent = doc.parentOf(id);
  if (parent && clippingPathId(parent) === id) doc.update(parent.id, { clip: false });
}

/** When all that a clip group holds went into a new group, that one clips in its place. */
function keepClipping(doc: Document, parentId: string, id: string): void {
  const parent = doc.get(parentId);
  if (!parent || clippingPathId(parent) !== id || parent.children!.length > 1) return;
  doc.update(parentId, { clip: false });
  if (doc.get(id)?.type === 'group') doc.update(id, { clip: true });
}
