import { UserError } from '../../base/user-error';
import { isPathOrCompound } from '../../core/document/appearance';
import { createGroup } from '../../core/document/create-node';
import type { GroupNode, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { ungroupSelection } from './grouping';
import { gatherInto, selectedObjects } from './selected-objects';

const CLIPPING_TYPES: ReadonlySet<string> = new Set(['path', 'compound', 'text', 'group']);

/** Clips the selected objects with the topmost one. */
export function makeClippingMask(editor: Editor): void {
  const { doc } = editor;
  const ids = selectedObjects(editor);
  if (ids.length < 2)
    throw new UserError('Select at least two objects: the topmost one becomes the clipping path.');
  const clipping = doc.get(ids.at(-1)!)!;
  if (!CLIPPING_TYPES.has(clipping.type))
    throw new UserError('The clipping path must be a path, compound path, group or text.');
  doc.transact('Make Clipping Mask', () => {
    const group = gatherInto(editor, createGroup([], { clip: true }), ids);
    // Also remove the appearance, which would otherwise reappear when the mask is released.
    if (isPathOrCompound(clipping))
      doc.update(clipping.id, { fill: null, stroke: null, appearance: undefined });
    editor.select([group]);
  });
}

/** Dissolves the clip groups that are selected or contain selected objects. */
export function releaseClippingMask(editor: Editor): void {
  const { doc } = editor;
  const groups = new Set<string>();
  for (const id of editor.topSelection()) {
    const group = [doc.get(id), ...doc.ancestors(id)].find(isClipGroup);
    if (group) groups.add(group.id);
  }
  if (!groups.size) return;
  doc.transact('Release Clipping Mask', () => {
    for (const id of groups) doc.update(id, { clip: false });
    editor.select(groups);
  });
  ungroupSelection(editor);
}

/**
 * Returns the counterpart of the selected part of a clip group: the contents for a selected group, the
 * clipping path for selected contents.
 */
export function clipGroupPart(editor: Editor): { part: 'contents' | 'mask'; ids: string[] } | null {
  const { doc } = editor;
  const selected = editor.selectedNodes();
  const groups = selected.filter(isClipGroup).filter(group => group.children.length > 1);
  if (groups.length) return { part: 'contents', ids: groups.flatMap(group => group.children.slice(0, -1)) };
  const around = new Set(selected.map(node => doc.parentOf(node.id)).filter(isClipGroup));
  return around.size ? { part: 'mask', ids: [...around].map(group => group.children.at(-1)!) } : null;
}

/**
 * Selects the contents of the selected clip groups, or the clipping paths of the selected contents. Returns
 * false if there are none.
 */
export function selectClipGroupPart(editor: Editor): boolean {
  const found = clipGroupPart(editor);
  if (found) editor.select(found.ids);
  return !!found;
}

function isClipGroup(node: Node | null | undefined): node is GroupNode {
  return node?.type === 'group' && !!node.clip;
}
