import type { Document } from '../../core/document/document';
import type { GroupNode, Node, OpacityMask } from '../../core/document/node';
import { sharedDocuments } from '../../core/document/shared-documents';
import type { Editor } from '../../core/editor/editor';
import { selectedObjects } from '../../editing/operations/selected-objects';
import { MIXED } from '../../engines/paint/paint';

/** What commands and panels ask about opacity masks; making and changing them is done in `change-opacity-masks`. */

export type MaskFlag = 'clip' | 'invert' | 'disabled' | 'unlinked';

/** A node with a mask. */
export type Masked = Node & { opacityMask: OpacityMask };

const editGroups = new WeakMap<Document, { version: number; id?: string }>();

/** The group in which a mask is being edited. A document has one at most; no change of it makes all nodes be looked at. */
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

/** The same if it is edited in this window: in a shared drawing it may be a collaborator who does. */
export function maskEditedHere({ doc, isolation }: Editor): GroupNode | null {
  const group = maskEditGroup(doc);
  if (!group || !sharedDocuments.has(doc)) return group;
  return isolation && (isolation === group.id || doc.isAncestor(group.id, isolation)) ? group : null;
}

/** The object whose mask is being edited. */
export function maskBeingEdited(doc: Document): Masked | null {
  const group = maskEditGroup(doc);
  const owner = group && doc.get(group.maskEdit!.owner);
  return owner && hasMask(owner) && owner.opacityMask.editing === group.id ? owner : null;
}

/** The objects whose masks commands and panels change. */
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

/** What a mask can be made of, bottom to top: the last object masks all others. */
export function maskableObjects(editor: Editor): readonly string[] {
  return editor.memo('maskable', () =>
    selectedObjects(editor).filter(id => editor.doc.get(id)?.type !== 'layer'),
  );
}

export function canMakeOpacityMask(editor: Editor): boolean {
  return maskableObjects(editor).length > 1;
}

/** Whether all owners' masks have a flag, `MIXED` when only some have it, null without any mask. */
export function opacityMaskFlagState(editor: Editor, flag: MaskFlag): boolean | typeof MIXED | null {
  const owners = opacityMaskOwners(editor);
  if (!owners.length) return null;
  const count = owners.filter(({ opacityMask }) => opacityMask[flag]).length;
  return count === owners.length || (count ? MIXED : false);
}

/** Lets nothing be edited but what an object holds, or everything again. */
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
