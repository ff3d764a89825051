/*
 * Sends style reads and writes to the targeted appearance item when they concern fields that this
 * item stores. Each hook method looks up the target anew and compares the keys with itemKeys;
 * without a match it returns false or undefined and changes nothing. Writes go through
 * changeAppearanceItem, which decides whether a value belongs in the item or in the node.
 */
import { effectiveAppearance, normalizeAppearance } from '../../core/document/appearance';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToObjects } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import type {
  EditedPaints,
  Look,
  PaintStyleHook,
  StylePatch,
} from '../../editing/operations/paint-style-hooks';
import {
  appearanceOwners,
  commonItemValue,
  itemValue,
  type TargetedItem,
  targetedAppearanceItem,
} from './appearance-target';
import { appearanceItemKeys, changeAppearanceItem, type ItemPatch } from './edit-appearance';

/** Redirects the paint controls to the fill or stroke selected in the Appearance panel. */
export const APPEARANCE_ITEM: PaintStyleHook = {
  of: 'appearanceItem',
  applyStyle(editor, patch, label, coalesce) {
    const target = targetedAppearanceItem(editor);
    // One matching key is enough to take the whole patch, because applyToItem also handles the
    // remaining keys.
    if (!target || !Object.keys(patch).some(key => itemKeys(target).includes(key))) return false;
    applyToItem(editor, target, patch, label, coalesce);
    return true;
  },
  commonStyle(editor, key) {
    const target = targetedAppearanceItem(editor);
    return target && itemKeys(target).includes(key) ? commonItemValue(editor, target.index, key) : undefined;
  },
  changeEach(editor, change, label, coalesce) {
    const target = targetedAppearanceItem(editor);
    // Unlike in applyStyle, keys that the item doesn't store are dropped here, even when others
    // match.
    const ofItem = target ? Object.entries(change).filter(([key]) => itemKeys(target).includes(key)) : [];
    if (!target || !ofItem.length) return false;
    const edits = ofItem.map(([key, edit]) => [
      key,
      (value: unknown, item: Look) => edit(value as never, item),
    ]);
    changeAppearanceItem(editor, target.index, Object.fromEntries(edits), label, coalesce);
    return true;
  },
  eachValue(editor, key) {
    const target = targetedAppearanceItem(editor);
    if (!target || !itemKeys(target).includes(key)) return undefined;
    // Owners without a value give null, so the list keeps one entry per owner.
    return appearanceOwners(editor).map(node => itemValue(node, target.index, key) ?? null);
  },
  editedPaints: chosenPaints,
};

/** Returns the paints of the selected item if its type matches the focused paint. */
function chosenPaints(editor: Editor): EditedPaints | undefined {
  const target = targetedAppearanceItem(editor);
  const { focusPaint } = editor;
  if (target?.item.type !== focusPaint) return undefined;
  const { index } = target;
  return {
    nodes: appearanceOwners(editor),
    paintOf: node => itemValue(node, index, focusPaint) as Paint | null,
    // Only builds a patch from the node it is given; the document isn't changed here.
    repainted(node, paint) {
      const items = effectiveAppearance(node);
      return normalizeAppearance(node, items.with(index, { ...items[index], [focusPaint]: paint }));
    },
  };
}

/**
 * The contents item stores no paint, so its empty list makes the hook methods decline.
 */
function itemKeys({ item }: TargetedItem): readonly string[] {
  return item.type === 'contents' ? [] : appearanceItemKeys(item.type);
}

/** Applies a style patch partly to the item and partly to the whole objects. */
function applyToItem(
  editor: Editor,
  target: TargetedItem,
  patch: StylePatch,
  label: string,
  coalesce: string | null | undefined,
): void {
  const keys = itemKeys(target);
  const entries = Object.entries(patch);
  // With a stroke targeted, a patch of stroke and fill changes the item's stroke and the objects'
  // fill.
  const onItem: ItemPatch = Object.fromEntries(entries.filter(([key]) => keys.includes(key)));
  const onObjects: StylePatch = Object.fromEntries(entries.filter(([key]) => !keys.includes(key)));
  const isThin = (width: unknown) => !(Number(width) > 0);
  // A new stroke paint would be invisible without a width. Missing, zero and non-numeric widths
  // all count as thin, so a colour alone on an item of width 0 sets width 1, while a patch with
  // width 3 keeps 3.
  if (onItem.stroke && isThin(patch.strokeWidth) && isThin(target.item.strokeWidth)) onItem.strokeWidth = 1;
  // The outer step carries the coalesce key and joins both changes, so that one undo reverts them
  // together.
  changeInStep(editor.doc, label, coalesce ?? null, () => {
    changeAppearanceItem(editor, target.index, onItem, label);
    if (Object.keys(onObjects).length) applyStyleToObjects(editor, onObjects, label);
  });
  editor.emit('style');
}
