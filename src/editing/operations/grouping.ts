import { roundTo } from '../../base/numbers';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { lastingFieldsOf } from '../../core/document/in-place-of';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { contentsKindOf, isPlainGroup } from '../../core/live/live-kinds';
import { gatherInto, selectedObjects, stopClipping } from './selected-objects';

/** Makes a group of the selected objects, at the place of the topmost one. */
export function groupSelection(editor: Editor): void {
  const ids = selectedObjects(editor);
  if (!ids.length) return;
  editor.doc.transact('Group', () => editor.select([gatherInto(editor, createGroup(), ids)]));
}

/** Dissolves the selected groups, of whatever kind, and selects what they held. */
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
 * Dissolves all plain groups in the selection, however deep. Live groups and blends stay, since what is drawn of them
 * is made of what they hold. Answers what is selected afterwards.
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

/** Puts what groups or compound paths hold in their places, and answers it. One of them may stand in another. */
export function dissolve(doc: Document, wanted: readonly string[]): string[] {
  const ids = wanted.filter(id => contentsKindOf(doc.get(id)!)?.release?.(doc, doc.get(id)!) !== false);
  const groups = new Set(ids);
  const contents = (id: string): string[] =>
    doc.get(id)!.children!.flatMap(child => (groups.has(child) ? contents(child) : child));
  for (const id of ids) handDown(doc, doc.get(id)!, contents(id));
  const outermost = ids.filter(id => !groups.has(doc.get(id)!.parent!));
  const freed = outermost.map(contents);
  for (const [i, id] of outermost.entries()) {
    // Of several objects that clipped together, the last one would go on alone.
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
 * To be called before what a group holds leaves it: what nobody could see or touch there doesn't come to light, and each
 * fades as the group did. What has a blend mode or an opacity mask of its own keeps that. Effects and a link belong to all
 * of it together: only a single object takes them over.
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
