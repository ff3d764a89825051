import { deepEqual } from '../../base/equal';
import type { Effect, NodePatch, StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToSelection, commonStyleValue, FIRST_COLORS } from '../../editing/operations/apply-paint';
import type { StylePatch } from '../../editing/operations/paint-style-hooks';
import type { AppearanceRow } from './appearance-rows';
import { appearanceOwners } from './appearance-target';
import {
  addAppearanceItem,
  changeAppearanceItem,
  clearObjectAppearance,
  duplicateAppearanceItem,
  moveAppearanceItem,
  reduceToBasicAppearance,
  removeAppearanceItem,
  toggleAppearanceItem,
} from './edit-appearance';
import { effectsAt, effectsPatch, effectTargets } from './effect-places';

/*
 * The actions of the Appearance panel. They apply to the selected objects, or to the style of new artwork if
 * nothing is selected. Each returns the id of the row to select afterwards.
 */

const TITLES = { fill: 'Fill', stroke: 'Stroke' } as const;

const rowOfItem = (item: number | null): string | null => (item === null ? null : `item:${item}`);

/** Adds a fill or stroke above an item, or on top. New artwork can only have one of each. */
export function addPaint(editor: Editor, type: 'fill' | 'stroke', above: number | null): string | null {
  editor.focusPaint = type;
  if (appearanceOwners(editor).length) return rowOfItem(addAppearanceItem(editor, type, above));
  if (!commonStyleValue(editor, type)) {
    const patch: StylePatch = { [type]: { type: 'solid', color: FIRST_COLORS[type] } };
    if (type === 'stroke' && !(Number(commonStyleValue(editor, 'strokeWidth')) > 0)) patch.strokeWidth = 1;
    applyStyleToSelection(editor, patch, `Add New ${TITLES[type]}`);
  }
  return null;
}

export function clearAppearance(editor: Editor): void {
  if (appearanceOwners(editor).length) {
    clearObjectAppearance(editor);
    return;
  }
  const { doc } = editor;
  const plain: NodePatch = { effects: [], opacity: 1, blendMode: 'normal' };
  const targets = effectTargets(editor);
  if (targets.length)
    doc.transact('Clear Appearance', () => {
      for (const { id } of targets) doc.update(id, plain);
    });
  else editor.setStyle({ ...plain, fill: null, stroke: null, appearance: undefined } as Partial<StyleFields>);
}

/** Reduces the appearance to one fill and one stroke without effects. */
export function reduceToBasic(editor: Editor): void {
  if (appearanceOwners(editor).length) reduceToBasicAppearance(editor);
  else changeEffects(editor, null, 'Reduce to Basic Appearance', () => []);
}

export function removeRow(editor: Editor, { kind, item, effect }: AppearanceRow): string | null {
  if (effect !== null) {
    changeEffect(editor, item, effect, 'Delete Effect', effects => effects.toSpliced(effect, 1));
    return rowOfItem(item);
  }
  if (kind !== 'fill' && kind !== 'stroke') return null;
  if (appearanceOwners(editor).length) removeAppearanceItem(editor, item!);
  else applyStyleToSelection(editor, { [kind]: null }, `Delete ${TITLES[kind]}`);
  return null;
}

export function duplicateRow(editor: Editor, { item, effect }: AppearanceRow): string | null {
  if (effect === null) return duplicateAppearanceItem(editor, item!) ? rowOfItem(item! + 1) : rowOfItem(item);
  changeEffect(editor, item, effect, 'Duplicate Effect', effects =>
    effects.toSpliced(effect + 1, 0, { ...effects[effect] }),
  );
  return rowOfEffect(item, effect + 1);
}

/** Toggles the visibility of an item or effect. */
export function toggleRow(editor: Editor, { item, effect, hidden }: AppearanceRow): void {
  if (effect === null) {
    toggleAppearanceItem(editor, item!);
    return;
  }
  changeEffect(editor, item, effect, hidden ? 'Show Effect' : 'Hide Effect', effects => {
    const { hidden: _, ...shown } = effects[effect];
    return effects.with(effect, (hidden ? shown : { ...shown, hidden: true }) as Effect);
  });
}

/** Moves an item within its stack or an effect within its list. */
export function moveRow(editor: Editor, { item, effect }: AppearanceRow, to: number): string | null {
  if (effect === null) return moveAppearanceItem(editor, item!, to) ? rowOfItem(to) : null;
  let moved = false;
  changeEffect(editor, item, effect, 'Reorder Effects', effects => {
    moved = to >= 0 && to < effects.length && to !== effect;
    return moved ? effects.toSpliced(effect, 1).toSpliced(to, 0, effects[effect]) : [...effects];
  });
  return moved ? rowOfEffect(item, to) : null;
}

function rowOfEffect(item: number | null, effect: number): string {
  return item === null ? `effect:${effect}` : `item:${item}:effect:${effect}`;
}

/** Changes a single effect in all objects that have it at the same position. */
function changeEffect(
  editor: Editor,
  item: number | null,
  at: number,
  label: string,
  change: (effects: readonly Effect[]) => Effect[],
): void {
  const [owner] = item === null ? effectTargets(editor) : appearanceOwners(editor);
  const meant = owner && effectsAt(owner, item)[at];
  changeEffects(editor, item, label, effects =>
    meant && !deepEqual(effects[at], meant) ? [...effects] : change(effects),
  );
}

/** Changes the effects of an item of the selected objects, or of the whole objects. */
function changeEffects(
  editor: Editor,
  item: number | null,
  label: string,
  change: (effects: readonly Effect[]) => Effect[],
): void {
  if (item !== null) {
    changeAppearanceItem(editor, item, { effects: (effects = []) => change(effects) }, label);
    return;
  }
  const { doc } = editor;
  const targets = effectTargets(editor);
  if (!targets.length) editor.setStyle({ effects: change(editor.style.effects) });
  else
    doc.transact(label, () => {
      for (const node of targets) doc.update(node.id, effectsPatch(node, null, change(effectsAt(node))));
    });
}
