import type { AppearanceItem, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { NodeStretches } from '../../core/editor/node-stretches';
import {
  appearanceItemPaint,
  appearanceStrokeProps,
  canCarryAppearance,
  effectiveAppearance,
  isPathOrCompound,
} from '../../core/live/appearance';
import { sameValues } from '../../core/live/generate-live';
import { MIXED } from '../../paint/model/paint';
import { commonValue } from '../../tools/operations/apply-paint';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The item of the appearance stack that is edited, for as long as the same objects are selected. */
    appearanceTarget?: { index: number; ids: readonly string[] } | null;
  }
}

/** The appearance stack of the selected objects. */
export interface StackInfo {
  /** The items of the lowest object, bottom to top. */
  items: readonly AppearanceItem[];
  /** Whether all of them have items of the same types in the same order. */
  same: boolean;
}

/** The objects whose appearance is edited: a layer picked for that, else what is selected. */
export function appearanceSelection(editor: Editor): readonly string[] {
  const { doc, layerTarget } = editor;
  const isLayer =
    layerTarget?.version === editor.selection.version && doc.get(layerTarget.id)?.type === 'layer';
  return isLayer ? [layerTarget.id] : selectedObjects(editor);
}

/** What is selected without layers; a path inside a compound path stands for all of it, with which it is painted. */
export function selectedObjects(editor: Editor): readonly string[] {
  const { doc } = editor;
  const top = editor.topSelection();
  let ids = selections.get(top);
  if (!ids) {
    const owners = top.map(id => {
      const parent = doc.parentOf(id);
      return parent?.type === 'compound' ? parent.id : id;
    });
    ids = [...new Set(owners)].filter(id => doc.get(id)?.type !== 'layer');
    selections.set(top, ids);
  }
  return ids;
}

/** By the list of selected objects, which is another one as soon as anything is moved or removed. */
const selections = new WeakMap<readonly string[], readonly string[]>();

/** Those of them that can have several fills and strokes. */
export function appearanceOwners(editor: Editor): Node[] {
  return appearanceSelection(editor)
    .flatMap(id => editor.doc.get(id) ?? [])
    .filter(canCarryAppearance);
}

/**
 * What a question about single owners answers for all of them: `MIXED` when the answers differ, undefined without
 * owners.
 */
export function commonOfOwners(editor: Editor, key: string, read: (owner: Node) => unknown): unknown {
  return commonOf(editor, `owners:${key}`, appearanceSelection, node =>
    canCarryAppearance(node) ? read(node) : NO_ANSWER,
  );
}

/** The same for all selected objects, also those that have no stack. */
export function commonOfObjects(editor: Editor, key: string, read: (node: Node) => unknown): unknown {
  return commonOf(editor, `objects:${key}`, selectedObjects, read);
}

/** What the items at one place of all owners' stacks have in common: a paint, a stroke attribute or null. */
export function commonItemValue(editor: Editor, index: number, key: string): unknown {
  return commonOfOwners(editor, `item:${index}:${key}`, owner => itemValue(owner, index, key));
}

/** A paint or a stroke attribute of an item, also where it is stored on the node. */
export function itemValue(node: Node, index: number, key: string): unknown {
  const item = effectiveAppearance(node)[index];
  if (key === item.type) return appearanceItemPaint(node, item);
  return (appearanceStrokeProps(node, item) as Record<string, unknown>)[key] ?? null;
}

const NO_ANSWER = Symbol();

/** The answers are kept under `key`; after an edit only the part of the nodes that it touched is asked again. */
function commonOf(
  editor: Editor,
  key: string,
  idsOf: (editor: Editor) => readonly string[],
  read: (node: Node) => unknown,
): unknown {
  // A layer is picked without a change of the selection.
  const { id, version } = editor.layerTarget ?? {};
  return editor.memo(`${key}:${id}:${version}`, () => {
    const stretches = stretchesOf.get(editor) ?? new NodeStretches();
    stretchesOf.set(editor, stretches);
    const values: unknown[] = [];
    for (const nodes of stretches.of(editor.doc, idsOf(editor))) {
      const answers = known.get(nodes) ?? new Map<string, unknown[]>();
      known.set(nodes, answers);
      let answer = answers.get(key);
      if (!answer) {
        const given = nodes.map(read).filter(each => each !== NO_ANSWER);
        answers.set(key, (answer = given.length ? [commonValue(given)] : []));
      }
      if (answer[0] === MIXED) return MIXED;
      values.push(...answer);
    }
    return values.length ? commonValue(values) : undefined;
  });
}

const stretchesOf = new WeakMap<Editor, NodeStretches>();
const known = new WeakMap<readonly Node[], Map<string, unknown[]>>();

/** The stack of the selected objects, or null when none of them can have one. */
export function stackInfo(editor: Editor): StackInfo | null {
  const layout = commonOfOwners(editor, 'layout', stackLayout);
  if (layout === undefined) return null;
  const lowest = appearanceSelection(editor).find(id => canCarryAppearance(editor.doc.get(id)));
  return { items: effectiveAppearance(editor.doc.get(lowest!)), same: layout !== MIXED };
}

/** The types of a node's items from bottom to top, those of its own fill and stroke marked by a star. */
function stackLayout(node: Node): string {
  if (!node.appearance) return isPathOrCompound(node) ? 'fill*,stroke*' : 'contents';
  return effectiveAppearance(node)
    .map(({ type, base }) => (base ? `${type}*` : type))
    .join();
}

/** Chooses the item that the paint controls and new effects go to; null chooses the objects themselves. */
export function setAppearanceTarget(editor: Editor, index: number | null): void {
  editor.appearanceTarget = index === null ? null : { index, ids: appearanceSelection(editor) };
  editor.emit('style');
}

/** The index of the chosen item, or null. The choice ends when other objects are selected. */
export function targetIndex(editor: Editor): number | null {
  const target = editor.appearanceTarget;
  if (!target) return null;
  const ids = appearanceSelection(editor);
  if (target.ids !== ids && !sameValues(target.ids, ids)) {
    editor.appearanceTarget = null;
    return null;
  }
  target.ids = ids;
  const stack = stackInfo(editor);
  return stack?.same && target.index >= 0 && target.index < stack.items.length ? target.index : null;
}

export interface TargetedItem {
  index: number;
  item: AppearanceItem;
}

/** The chosen item when it has a paint of its own, to which the paint controls then go. */
export function targetedAppearanceItem(editor: Editor): TargetedItem | null {
  const index = targetedPaintItemIndex(editor);
  if (index === null) return null;
  const item = stackInfo(editor)!.items[index];
  return item.base ? null : { index, item };
}

/** The index of the chosen item when it is a fill or a stroke, to which new effects then go. */
export function targetedPaintItemIndex(editor: Editor): number | null {
  const index = targetIndex(editor);
  return index === null || stackInfo(editor)!.items[index].type === 'contents' ? null : index;
}
