import type { Document } from '../../core/document/document';
import type { GroupNode, Node, OpacityMask } from '../../core/document/node';
import { sharedDocuments } from '../../core/document/shared-documents';
import type { Editor } from '../../core/editor/editor';
import { selectedObjects } from '../../editing/operations/selected-objects';
import { MIXED } from '../../engines/paint/paint';

/** Queries on opacity masks. `change-opacity-masks` creates and edits them. */

export type MaskFlag = 'clip' | 'invert' | 'disabled' | 'unlinked';

export type Masked = Node & { opacityMask: OpacityMask };

const editGroups = new WeakMap<Document, { version: number; id?: string }>();

/**
 * Returns the group in which a mask is being edited, at most one per document. Cached: after a change only
 * the changed nodes are checked.
 */
export function maskEditGroup(doc: Document): GroupNode | null {
  const { version } = doc.nodes;
  const known = editGroups.get(doc);
  if (known?.version !== version) {
    const changes = known && doc.nodes.changesSince(known.version);
    const candidates = changes ? [known.id ?? '', ...changes] : doc.nodes.keys();
    let id: string | undefined;
    for (const each of candidates) if (groupAt(doc, each)) id ??= each;
    editGroups.set(doc, { version, id });
  }
  return groupAt(doc, editGroups.get(doc)!.id ?? '');
}

function groupAt(doc: Document, id: string): GroupNode | null {
  const node = doc.get(id);
  return node?.type === 'group' && node.maskEdit ? node : null;
}

/**
 * Returns the group if the mask is edited in this window. In a shared document, a collaborator may be editing
 * it.
 */
export function maskEditedHere({ doc, isolation }: Editor): GroupNode | null {
  const group = maskEditGroup(doc);
  if (!group || !sharedDocuments.has(doc)) return group;
  return isolation && (isolation === group.id || doc.isAncestor(group.id, isolation)) ? group : null;
}

/** Returns the object whose mask is being edited. */
export function maskBeingEdited(doc: Document): Masked | null {
  const group = maskEditGroup(doc);
  const owner = group && doc.get(group.maskEdit!.owner);
  return owner && hasMask(owner) && owner.opacityMask.editing === group.id ? owner : null;
}

/** Returns the objects whose masks are changed by commands and panels. */
export function opacityMaskOwners(editor: Editor): readonly Masked[] {
  const { doc } = editor;
  const edited = maskBeingEdited(doc);
  if (edited) return [edited];
  return editor.memo('maskOwners', () =>
    editor.topSelection().flatMap(id => {
      const node = doc.get(id);
      return node && hasMask(node) ? node : [];
    }),
  );
}

/** Returns the selected objects for a new mask, bottom to top. The last one masks the others. */
export function maskableObjects(editor: Editor): readonly string[] {
  return editor.memo('maskable', () =>
    selectedObjects(editor).filter(id => editor.doc.get(id)?.type !== 'layer'),
  );
}

export function canMakeOpacityMask(editor: Editor): boolean {
  return maskableObjects(editor).length > 1;
}

/** Returns whether all masks have an option on, `MIXED` if only some have, or null without a mask. */
export function opacityMaskFlagState(editor: Editor, flag: MaskFlag): boolean | typeof MIXED | null {
  const owners = opacityMaskOwners(editor);
  if (!owners.length) return null;
  const count = owners.filter(({ opacityMask }) => opacityMask[flag]).length;
  return count === owners.length || (count ? MIXED : false);
}

/** Isolates an object, or ends isolation for null. */
export function isolate(editor: Editor, id: string | null, selection: readonly string[]): void {
  editor.isolation = id;
  editor.isolationLeaf = null;
  editor.select(selection);
  editor.emit('isolation');
  editor.invalidate();
}

function hasMask(node: Node): node is Masked {
  return !!node.opacityMask;
}
