import {
  APPEARANCE_STROKE_KEYS,
  appearanceItemPaint,
  appearanceStrokeProps,
  effectiveAppearance,
  isPathOrCompound,
  normalizeAppearance,
  STROKE_ITEM_DEFAULTS,
} from '../../core/document/appearance';
import type { AppearanceItem, Effect, Node, NodePatch, StyleFields } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToNode } from '../../editing/operations/apply-paint';
import { changeInStep } from '../../editing/operations/held-step';
import { modeEffects } from '../../geometry/commands/compound-shape';
import { appearanceOwners, setAppearanceTarget, targetIndex } from './appearance-target';

/** Returns the new items of a stack, optionally with changes to the node. Null leaves the node unchanged. */
type StackEdit = (
  items: readonly AppearanceItem[],
  node: Node,
) => AppearanceItem[] | { items: AppearanceItem[]; patch: NodePatch } | null;

interface EditOptions {
  /** Edits with the same key in quick succession form one undo step. */
  coalesce?: string | null;
  /** The nodes to change, instead of the selected ones. */
  owners?: readonly Node[];
}

type PaintType = 'fill' | 'stroke';

/** Changes the stacks of the selected objects in one undo step. */
function editAppearance(
  editor: Editor,
  label: string,
  edit: StackEdit,
  { coalesce = null, owners = appearanceOwners(editor) }: EditOptions = {},
): void {
  changeOwners(editor, label, owners, coalesce, node => {
    const edited = edit(effectiveAppearance(node), node);
    if (!edited) return;
    const { items, patch } = Array.isArray(edited) ? { items: edited, patch: {} } : edited;
    const changed = { ...node, ...patch } as Node;
    editor.doc.update(node.id, { ...patch, ...normalizeAppearance(changed, items) });
  });
}

/** Adds a fill or stroke above an item, or on top, and selects it. Returns its index. */
export function addAppearanceItem(
  editor: Editor,
  type: PaintType,
  after: number | null = null,
): number | null {
  let added: number | null = null;
  editAppearance(editor, type === 'fill' ? 'Add New Fill' : 'Add New Stroke', (items, node) => {
    const base = items.findIndex(item => item.base && item.type === type);
    if (base >= 0 && !node[type] && !items.some(item => item.type === type && !item.base)) {
      added ??= base;
      return {
        items: items.with(base, { ...items[base], hidden: undefined }),
        patch: firstPaint(node, type),
      };
    }
    const at = after !== null && after >= 0 && after < items.length ? after + 1 : items.length;
    added ??= at;
    return items.toSpliced(at, 0, newItem(items, node, type));
  });
  if (added !== null) setAppearanceTarget(editor, added);
  return added;
}

/** Duplicates a fill or stroke and selects the copy. */
export function duplicateAppearanceItem(editor: Editor, index: number): boolean {
  let copied = false;
  editAppearance(editor, 'Duplicate Item', (items, node) => {
    const item = items[index];
    if (!item || item.type === 'contents') return null;
    copied = true;
    const { base: _, ...copy } = item;
    return items.toSpliced(index + 1, 0, { ...copy, ...paintOfItem(node, item) });
  });
  if (copied) setAppearanceTarget(editor, index + 1);
  return copied;
}

/**
 * Removes a fill or stroke. If it is the node's own paint, the closest other item of the same type takes its
 * place.
 */
export function removeAppearanceItem(editor: Editor, index: number): boolean {
  let removed = false;
  editAppearance(editor, 'Remove Item', (items, node) => {
    const item = items[index];
    if (!item || item.type === 'contents') return null;
    removed = true;
    if (!item.base) return items.toSpliced(index, 1);
    const { type } = item;
    const isOther = (each: AppearanceItem) => each.type === type && !each.base;
    const above = items.findIndex((each, i) => i > index && isOther(each));
    const heir = above < 0 ? items.slice(0, index).findLastIndex(isOther) : above;
    if (heir < 0) return { items: items.with(index, { type, base: true }), patch: { [type]: null } };
    const { opacity, blendMode, hidden, effects } = items[heir];
    const patch: NodePatch = { ...(type === 'stroke' && PLAIN_STROKE), ...paintOfItem(node, items[heir]) };
    const base: AppearanceItem = { type, base: true, opacity, blendMode, hidden, effects };
    return { items: items.with(heir, base).toSpliced(index, 1), patch };
  });
  if (removed) setAppearanceTarget(editor, null);
  return removed;
}

type ItemFields = Omit<AppearanceItem, 'type' | 'base'>;

/** New values for an item. Functions get the current value. */
export type ItemPatch = {
  [K in keyof ItemFields]?:
    | ItemFields[K]
    | ((value: ItemFields[K], item: AppearanceItem, node: Node) => ItemFields[K]);
};

/** Changes an item. Values of the node's own fill and stroke are changed in the node. */
export function changeAppearanceItem(
  editor: Editor,
  index: number,
  patch: ItemPatch,
  label = 'Change Appearance',
  coalesce: string | null = null,
): void {
  const change: StackEdit = (items, node) => {
    const item = items[index];
    if (!item) return null;
    const onItem: Record<string, unknown> = {};
    const onNode: Record<string, unknown> = {};
    for (const [key, given] of Object.entries(patch)) {
      const isPaint = PAINT_KEYS.has(key);
      if (isPaint && item.type === 'contents') continue;
      const old = (isPaint && item.base ? node : item)[key as keyof ItemFields];
      const value =
        typeof given === 'function' ? (given as (...args: unknown[]) => unknown)(old, item, node) : given;
      (isPaint && item.base ? onNode : onItem)[key] = value;
    }
    return { items: items.with(index, { ...item, ...onItem }), patch: onNode };
  };
  editAppearance(editor, label, change, { coalesce });
}

/** Moves an item within the stack. It stays selected. */
export function moveAppearanceItem(editor: Editor, from: number, to: number): boolean {
  const chosen = targetIndex(editor);
  let moved = false;
  editAppearance(editor, 'Reorder Appearance', items => {
    if (from === to || !items[from] || !items[to]) return null;
    moved = true;
    return items.toSpliced(from, 1).toSpliced(to, 0, items[from]);
  });
  if (moved && chosen === from) setAppearanceTarget(editor, to);
  return moved;
}

export function toggleAppearanceItem(editor: Editor, index: number): void {
  const hidden = effectiveAppearance(appearanceOwners(editor)[0])[index]?.hidden;
  const label = hidden ? 'Show Appearance Item' : 'Hide Appearance Item';
  changeAppearanceItem(editor, index, { hidden: !hidden }, label);
}

/** Removes all paints, effects and transparency from the selected objects. */
export function clearObjectAppearance(editor: Editor): void {
  changeOwners(editor, 'Clear Appearance', appearanceOwners(editor), null, node => {
    const { doc } = editor;
    doc.update(node.id, {
      appearance: undefined,
      effects: modeEffects(node),
      opacity: 1,
      blendMode: 'normal',
    });
    if (isPathOrCompound(node) || node.type === 'text')
      applyStyleToNode(doc, doc.get(node.id)!, { fill: null, stroke: null });
  });
  setAppearanceTarget(editor, null);
}

/** Reduces the selected objects to one fill and one stroke. */
export function reduceToBasicAppearance(editor: Editor): void {
  changeOwners(editor, 'Reduce to Basic Appearance', appearanceOwners(editor), null, node => {
    editor.doc.update(node.id, { appearance: undefined, effects: modeEffects(node) });
  });
  setAppearanceTarget(editor, null);
}

/** Whether a node has any hidden items or effects. */
export function hasHiddenAttributes(node: Node): boolean {
  const isHidden = ({ hidden }: { hidden?: boolean }) => !!hidden;
  const items = effectiveAppearance(node);
  return [node, ...items].some(({ effects }) => effects?.some(isHidden)) || items.some(isHidden);
}

export function showAllHiddenAttributes(editor: Editor): void {
  const shown = (effects: Effect[] = []) =>
    effects.map(({ hidden: _, ...effect }): Effect => effect as Effect);
  const change: StackEdit = (items, node) => ({
    items: items.map(item => ({ ...item, hidden: undefined, effects: shown(item.effects) })),
    patch: node.effects ? { effects: shown(node.effects) } : {},
  });
  const owners = appearanceOwners(editor).filter(hasHiddenAttributes);
  editAppearance(editor, 'Show All Hidden Attributes', change, { owners });
}

/** Returns the fields that a fill or stroke item stores itself. */
export function appearanceItemKeys(type: PaintType): readonly string[] {
  return type === 'fill' ? ['fill'] : ['stroke', ...APPEARANCE_STROKE_KEYS];
}

const PAINT_KEYS = new Set(['fill', ...appearanceItemKeys('stroke')]);
const WHITE: Paint = { type: 'solid', color: '#ffffff' };
const BLACK: Paint = { type: 'solid', color: '#000000' };

/** Resets the optional attributes of a stroke. */
const PLAIN_STROKE = Object.fromEntries(
  APPEARANCE_STROKE_KEYS.map(key => [key, STROKE_ITEM_DEFAULTS[key]]),
) as NodePatch;

function changeOwners(
  editor: Editor,
  label: string,
  nodes: readonly Node[],
  coalesce: string | null,
  change: (node: Node) => void,
): void {
  if (!nodes.length) return;
  changeInStep(editor.doc, label, coalesce, () => {
    for (const { id } of nodes) {
      const node = editor.doc.get(id);
      if (node) change(node);
    }
  });
}

/** Returns the default paint for a node without one. */
function firstPaint(node: Node, type: PaintType): NodePatch {
  if (type === 'fill') return { fill: WHITE };
  return { stroke: BLACK, strokeWidth: Number(node.strokeWidth) > 0 ? node.strokeWidth : 1 };
}

/** Creates an item that looks like the topmost one of its type. */
function newItem(items: readonly AppearanceItem[], node: Node, type: PaintType): AppearanceItem {
  const model = items.findLast(item => item.type === type && appearanceItemPaint(node, item));
  if (model) return { type, ...paintOfItem(node, model) };
  if (type === 'fill') return { type, fill: (node.type === 'text' && node.fill) || WHITE };
  return { type, ...(STROKE_ITEM_DEFAULTS as Partial<StyleFields>), stroke: BLACK };
}

/** Returns the paint and stroke attributes of an item, including those stored in the node. */
function paintOfItem(node: Node, item: AppearanceItem): Partial<StyleFields> {
  const stroke = item.type === 'stroke' ? appearanceStrokeProps(node, item) : {};
  return { ...stroke, [item.type]: appearanceItemPaint(node, item) } as Partial<StyleFields>;
}
