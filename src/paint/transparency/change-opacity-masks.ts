import { freeFromPage } from '../../core/bounds/free-from-page';
import { transformNodes } from '../../core/bounds/transform-nodes';
import { ENLARGED } from '../../core/bounds/transform-options';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { withoutEdits } from '../../core/document/edited-in-place';
import type { OpacityMask, Subtree } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isIdentityTransform } from '../../core/editor/measures';
import { identityMatrix } from '../../core/geometry/matrix';
import { placeAbove } from '../../editing/gestures/placement';
import { gatherInto, removeObject } from '../../editing/operations/selected-objects';
import { isolate, type MaskFlag, maskableObjects, maskEditGroup, opacityMaskOwners } from './opacity-masks';

/**
 * Masks the selected objects with the topmost one, which is removed from the layers. Returns the id of the
 * masked object or group.
 */
export function makeOpacityMask(editor: Editor, { clip = true, invert = false } = {}): string | null {
  const { doc } = editor;
  const objects = maskableObjects(editor);
  if (objects.length < 2) return null;
  const top = objects.at(-1)!;
  const masked = objects.slice(0, -1);
  return doc.transact('Make Opacity Mask', () => {
    freeFromPage(doc, [top]);
    const art = doc.exportSubtree(top);
    removeObject(editor, top);
    const target = masked.length > 1 ? gatherInto(editor, createGroup(), masked) : masked[0];
    doc.update(target, { opacityMask: { art, transform: identityMatrix(), clip, invert } });
    editor.select([target]);
    return target;
  });
}

/**
 * Puts the artwork of masks back on the layers, directly above the masked objects. Returns the ids of both.
 */
export function releaseOpacityMask(editor: Editor): string[] {
  const { doc } = editor;
  const owners = opacityMaskOwners(editor);
  if (!owners.length) return [];
  return doc.transact('Release Opacity Mask', () => {
    const released = owners.flatMap(({ id, opacityMask }) => {
      const place = placeAbove(doc, id);
      doc.update(id, { opacityMask: undefined });
      return place ? [id, insertArt(doc, opacityMask, place.parentId, place.index)] : id;
    });
    editor.select(released);
    return released;
  });
}

/**
 * Moves a mask's artwork into an isolated group above the masked object, where it can be edited. Until
 * editing ends, the mask shows the content of the group. Returns the group's id.
 */
export function editOpacityMask(editor: Editor): string | null {
  const owner = opacityMaskOwners(editor)[0]?.id;
  const { doc } = editor;
  const mask = owner && doc.get(owner)?.opacityMask;
  const place = mask && placeAbove(doc, owner);
  if (!place || maskEditGroup(doc)) return null;
  const group = createGroup([], { name: '<Opacity Mask>', maskEdit: { owner } });
  doc.transact('Edit Opacity Mask', () => {
    doc.insert(group, place.parentId, place.index);
    insertArt(doc, mask, group.id);
    doc.update(owner, { opacityMask: { ...mask, editing: group.id } });
  });
  isolate(editor, group.id, []);
  return group.id;
}

/**
 * Saves the content of the editing group as the mask's artwork and removes the group. With `within`, only for
 * a mask that is edited inside that container. Returns the masked object's id.
 */
export function finishMaskEditing(editor: Editor, within = 'root'): string | null {
  const { doc } = editor;
  const group = maskEditGroup(doc);
  if (!group || (within !== 'root' && !doc.isAncestor(within, group.id))) return null;
  const { owner } = group.maskEdit!;
  doc.transact('Done Editing Opacity Mask', () => {
    // The masked object may have been moved into the editing group. Move it out.
    const place = doc.isAncestor(group.id, owner) && placeAbove(doc, group.id);
    if (place) doc.move(owner, place.parentId, place.index);
    const mask = doc.get(owner)?.opacityMask;
    if (mask) {
      const { editing, ...rest } = mask;
      doc.update(owner, { opacityMask: { ...rest, art: artOf(doc, group.id), transform: identityMatrix() } });
    }
    doc.remove(group.id);
  });
  const { isolation } = editor;
  const stays = isolation !== group.id && !!isolation && doc.has(isolation);
  const stands = doc.has(owner);
  isolate(editor, stays ? isolation : null, stands ? [owner] : []);
  return stands ? owner : null;
}

/** Turns an option on or off for the selected masks. */
export function setOpacityMaskFlag(editor: Editor, flag: MaskFlag, on: boolean, label: string): void {
  const owners = opacityMaskOwners(editor);
  if (!owners.length) return;
  editor.doc.transact(label, () => {
    for (const { id, opacityMask } of owners) {
      const { [flag]: _, ...rest } = opacityMask;
      editor.doc.update(id, { opacityMask: on ? { ...rest, [flag]: true } : rest });
    }
  });
}

/** Inserts a copy of a mask's artwork at the position that it has in the mask. */
function insertArt(doc: Document, { art, transform }: OpacityMask, parent: string, index?: number): string {
  const { id } = doc.importSubtree(art, parent, index);
  if (!isIdentityTransform(transform)) transformNodes(doc, [id], transform, ENLARGED);
  return id;
}

/** Returns the content of an editing group: its only object, or all objects in a plain group. */
function artOf(doc: Document, group: string): Subtree {
  const children = withoutEdits(doc).get(group)?.children ?? [];
  if (children.length === 1) return doc.exportSubtree(children[0]);
  const { root, nodes } = doc.exportSubtree(group);
  const plain = nodes.map(node =>
    node.id === root ? { ...node, parent: null, name: '', maskEdit: undefined } : node,
  );
  return { root, nodes: plain };
}
