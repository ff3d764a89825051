import { roundTo } from '../../base/numbers';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { lastingFieldsOf } from '../../core/document/in-place-of';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { contentsKindOf, isPlainGroup } from '../../core/live/live-kinds';
import { gatherInto, selectedObjects, stopClipping } from './selected-objects';

/** Groups the selected objects at the position of the topmost one. */
export function groupSelection(editor: Editor): void {
  const ids = selectedObjects(editor);
  if (!ids.length) return;
  editor.doc.transact('Group', () => editor.select([gatherInto(editor, createGroup(), ids)]));
}

/** Dissolves the selected groups, including live groups, and selects their contents. */
export function ungroupSelection(editor: Editor): void {
  const { doc } = editor;
  const top = editor.topSelection();
  const groups = top.filter(id => doc.get(id)?.type === 'group');
  if (!groups.length) return;
  doc.transact('Ungroup', () => {
    const freed = dissolve(doc, groups);
    editor.select([...freed, ...top.filter(id => doc.has(id))]);
  });
}

/**
 * Dissolves all plain groups in the selection, including nested ones. Keeps live groups and blends, whose
 * artwork depends on their contents. Returns the ids of the new selection.
 */
export function ungroupAll(editor: Editor): readonly string[] {
  const { doc } = editor;
  const top = editor.topSelection();
  const groups: string[] = [];
  const kept: string[] = [];
  const collect = (id: string) => {
    const node = doc.get(id);
    if (!isPlainGroup(node)) {
      kept.push(id);
      return;
    }
    for (const child of node.children) collect(child);
    groups.push(id);
  };
  for (const id of top) collect(id);
  if (!groups.length) return top;
  doc.transact('Ungroup All', () => {
    dissolve(doc, groups);
    editor.select(kept);
  });
  return editor.topSelection();
}

/**
 * Replaces groups or compound paths by their contents and returns the ids of these. The given containers may
 * be nested.
 */
export function dissolve(doc: Document, wanted: readonly string[]): string[] {
  const ids = wanted.filter(id => contentsKindOf(doc.get(id)!)?.release?.(doc, doc.get(id)!) !== false);
  const groups = new Set(ids);
  const contents = (id: string): string[] =>
    doc.get(id)!.children!.flatMap(child => (groups.has(child) ? contents(child) : child));
  for (const id of ids) handDown(doc, doc.get(id)!, contents(id));
  const outermost = ids.filter(id => !groups.has(doc.get(id)!.parent!));
  const freed = outermost.map(contents);
  for (const [i, id] of outermost.entries()) {
    // If several objects replace the clipping object, the topmost of them would otherwise clip alone.
    if (freed[i].length !== 1) stopClipping(doc, id);
  }
  for (const parent of new Set(outermost.map(id => doc.get(id)!.parent!))) {
    const children = contents(parent);
    doc.moveAll(
      children.filter(id => doc.get(id)!.parent !== parent),
      parent,
    );
    doc.update(parent, { children });
  }
  doc.removeAll(groups);
  return freed.flat();
}

/**
 * Transfers properties of a group to its contents. Must be called before the contents leave the group.
 * Visibility, locking, text wrap and opacity apply to each object. Blend mode and opacity mask apply to
 * objects without their own. Effects and links belong to the group as a whole, so only a single object
 * inherits them.
 */
export function handDown(doc: Document, group: Node, contents: readonly string[]): void {
  const { hidden, locked, textWrap } = group;
  const flags = { ...(hidden && { hidden }), ...(locked && { locked }), ...(textWrap && { textWrap }) };
  const { opacity = 1, blendMode = 'normal', opacityMask, effects } = group.type === 'group' ? group : {};
  const isSingle = contents.length === 1;
  const lasting = isSingle ? lastingFieldsOf(group) : {};
  for (const id of contents) {
    const own = doc.get(id)!;
    const isMissing = ([name]: [string, unknown]) => own[name as keyof Node] === undefined;
    const patch = {
      ...Object.fromEntries(Object.entries(lasting).filter(isMissing)),
      ...flags,
      ...(opacity !== 1 && { opacity: roundTo((own.opacity ?? 1) * opacity, 4) }),
      ...(blendMode !== 'normal' && (own.blendMode ?? 'normal') === 'normal' && { blendMode }),
      ...(opacityMask && !own.opacityMask && { opacityMask }),
      ...(isSingle && effects?.length && { effects: [...(own.effects ?? []), ...effects] }),
    };
    if (Object.keys(patch).length) doc.update(id, patch);
  }
}
