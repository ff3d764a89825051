import { sameItems } from '../../base/equal';
import {
  appearanceItemPaint,
  appearanceStrokeProp,
  canCarryAppearance,
  effectiveAppearance,
} from '../../core/document/appearance';
import type { Document } from '../../core/document/document';
import type { AppearanceItem, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { MIXED } from '../../engines/paint/paint';
import { commonAnswer, commonLook } from './common-look';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The appearance item being edited. Only valid while the same objects are selected. */
    appearanceTarget?: { index: number; ids: readonly string[] } | null;
  }
}

/** The appearance stack of the selected objects. */
export interface StackInfo {
  /** The items of the bottommost object, from bottom to top. */
  items: readonly AppearanceItem[];
  /** Whether all objects have items of the same types in the same order. */
  same: boolean;
}

/**
 * Returns the objects whose appearance is edited: the layer targeted in the Layers panel, or else the
 * selection.
 */
export function appearanceSelection(editor: Editor): readonly string[] {
  const { doc, layerTarget } = editor;
  const isLayer =
    layerTarget?.version === editor.selection.version && doc.get(layerTarget.id)?.type === 'layer';
  return isLayer ? [layerTarget.id] : selectedObjects(editor);
}

/**
 * Returns the selected objects without layers. For paths in compound paths, returns the compound path, since
 * they are painted together.
 */
export function selectedObjects(editor: Editor): readonly string[] {
  const top = editor.topSelection();
  const { isPart = false } = commonLook(editor, top);
  return isPart === false ? top : editor.memo('wholeObjects', () => wholeObjects(editor.doc, top));
}

function wholeObjects(doc: Document, ids: readonly string[]): readonly string[] {
  const wholes = ids.map(id => {
    const parent = doc.parentOf(id);
    return parent?.type === 'compound' ? parent.id : id;
  });
  return [...new Set(wholes)].filter(id => doc.get(id)?.type !== 'layer');
}

/** Returns the selected objects that can have several fills and strokes. */
export function appearanceOwners(editor: Editor): Node[] {
  return appearanceSelection(editor)
    .flatMap(id => editor.doc.get(id) ?? [])
    .filter(canCarryAppearance);
}

/** Returns the stack of the selected objects, or null if none can have one. */
export function stackInfo(editor: Editor): StackInfo | null {
  const { layout } = commonLook(editor, appearanceSelection(editor));
  if (layout === undefined) return null;
  const lowest = appearanceSelection(editor).find(id => canCarryAppearance(editor.doc.get(id)));
  return { items: effectiveAppearance(editor.doc.get(lowest!)), same: layout !== MIXED };
}

/** Returns the common value of an item in all selected objects: a paint, a stroke attribute or null. */
export function commonItemValue(editor: Editor, index: number, key: string): unknown {
  const owners = appearanceSelection(editor);
  const isOwn = stackInfo(editor)?.items[index].base;
  if (isOwn && (key === 'fill' || key === 'stroke' || key === 'strokeWidth'))
    return commonLook(editor, owners)[key];
  return commonAnswer(editor, `item:${index}:${key}`, owners, node =>
    canCarryAppearance(node) ? itemValue(node, index, key) : undefined,
  );
}

/** Returns a paint or stroke attribute of an item, including those stored in the node. */
export function itemValue(node: Node, index: number, key: string): unknown {
  const item = effectiveAppearance(node)[index];
  if (key === item.type) return appearanceItemPaint(node, item);
  return appearanceStrokeProp(node, item, key as 'strokeWidth') ?? null;
}

/** Selects the item that paint controls and new effects apply to. Null selects the whole objects. */
export function setAppearanceTarget(editor: Editor, index: number | null): void {
  editor.appearanceTarget = index === null ? null : { index, ids: appearanceSelection(editor) };
  editor.emit('style');
}

/**
 * Returns the index of the selected item, or null. The selection of an item ends when other objects are
 * selected.
 */
export function targetIndex(editor: Editor): number | null {
  const target = editor.appearanceTarget;
  if (!target) return null;
  const ids = appearanceSelection(editor);
  if (target.ids !== ids && !sameItems(target.ids, ids)) {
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

/** Returns the selected item if it has its own paint. The paint controls then apply to it. */
export function targetedAppearanceItem(editor: Editor): TargetedItem | null {
  const index = targetedPaintItemIndex(editor);
  if (index === null) return null;
  const item = stackInfo(editor)!.items[index];
  return item.base ? null : { index, item };
}

/** Returns the index of the selected item if it is a fill or stroke. New effects then apply to it. */
export function targetedPaintItemIndex(editor: Editor): number | null {
  const index = targetIndex(editor);
  return index === null || stackInfo(editor)!.items[index].type === 'contents' ? null : index;
}
