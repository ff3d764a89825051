import { roundTo } from '../../base/numbers';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { lastingFieldsOf } from '../../core/document/in-place-of';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { contentsKindOf, isPlainGroup } from '../../core/live/live-kinds';
import { handDownEffects } from './hand-down-effects';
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
 * To be called before what a group holds leaves it: what nobody could see or touch there doesn't come to light, and what
 * the group did to the look of all is done to each. What has a blend mode or an opacity mask of its own keeps that. A single
 * object has the group's link, too.
 */
export function handDown(doc: Document, group: Node, contents: readonly string[]): void {
  if (group.type === 'group' && group.effects?.length) handDownEffects(doc, group, contents);
  const { hidden, locked } = group;
  const lasting = contents.length === 1 ? lastingFieldsOf(group) : {};
  const flags = { ...(hidden && { hidden }), ...(locked && { locked }) };
  const { opacity = 1, blendMode = 'normal', opacityMask } = group.type === 'group' ? group : {};
  const textWrap = wrapOfEach(doc, group, contents);
  const isPlain = opacity === 1 && blendMode === 'normal' && !opacityMask && !textWrap;
  if (!hidden && !locked && isPlain && !Object.keys(lasting).length) return;
  for (const id of contents) {
    const own = doc.get(id)!;
    const isMissing = ([name]: [string, unknown]) => own[name as keyof Node] === undefined;
    doc.update(id, {
      ...Object.fromEntries(Object.entries(lasting).filter(isMissing)),
      ...flags,
      ...(opacity !== 1 && { opacity: roundTo((own.opacity ?? 1) * opacity, 4) }),
      ...(blendMode !== 'normal' && (own.blendMode ?? 'normal') === 'normal' && { blendMode }),
      ...(opacityMask && !own.opacityMask && { opacityMask }),
      ...(textWrap && { textWrap }),
    });
  }
}

/**
 * By which wrap text goes on flowing around what was in a group. Text in the group itself never flowed around the rest of
 * it, and text that is kept inside of all can't be inside of each.
 */
function wrapOfEach(doc: Document, { textWrap }: Node, contents: readonly string[]): Node['textWrap'] {
  if (!textWrap || contents.length === 1) return textWrap;
  const holdsText = (id: string) => [doc.get(id)!, ...doc.descendants(id)].some(node => node.type === 'text');
  return textWrap.invert || contents.some(holdsText) ? undefined : textWrap;
}
