import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import { expandLiveNode } from '../../core/live/expand-live';
import { isPlainGroup } from '../../core/live/live-kinds';
import { dissolve } from '../../editing/operations/grouping';
import { isPerspectiveAttachment, type PerspectiveAttachment } from './perspective-group';

/** Expands perspective groups to plain artwork and returns its ids. Must run inside a transaction. */
export function releaseWithPerspective(doc: Document, ids: readonly string[]): string[] {
  return ids.flatMap(id => {
    if (!isPerspectiveAttachment(doc.get(id))) return [];
    const group = expandLiveNode(doc, id);
    if (!group) return [];
    const [only, ...others] = group.children ?? [];
    const parent = doc.parentOf(group.id);
    if (!only || others.length || !parent || !isUnremarkable(group)) return group.id;
    doc.move(only, parent.id, parent.children!.indexOf(group.id));
    doc.remove(group.id);
    return only;
  });
}

/** Whether a group can be removed without changing the appearance or losing a name. */
function isUnremarkable({ opacity = 1, blendMode = 'normal', effects, name, opacityMask }: Node): boolean {
  return opacity === 1 && blendMode === 'normal' && !effects?.length && !name && !opacityMask;
}

/**
 * Puts each object of a group in its own group on the same plane, so that the outer group can be dissolved.
 * Returns false for a single object, which stays in its group.
 */
export function ungroupPerspective(doc: Document, group: PerspectiveAttachment): boolean {
  const [only, ...others] = group.children;
  const inner = only && !others.length ? doc.get(only) : undefined;
  if (isPlainGroup(inner) && !inner.clip) dissolve(doc, [inner.id]);
  const children = doc.get(group.id)!.children!;
  if (children.length < 2) return false;
  for (const [i, child] of children.entries()) {
    const own = createGroup([], { live: group.live });
    doc.insert(own, group.id, i);
    doc.move(child, own.id);
  }
  return true;
}
