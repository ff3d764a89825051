import { effectiveAppearance, normalizeAppearance } from '../../core/document/appearance';
import type { Effect, Node, NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { appearanceOwners, selectedObjects, targetedPaintItemIndex } from './appearance-target';

export function effectTargets(editor: Editor): Node[] {
  return selectedObjects(editor).flatMap(id => editor.doc.get(id) ?? []);
}

/** Returns where new effects are added: to the selected fill or stroke, or else to the whole objects. */
export function newEffectPlaces(editor: Editor): { targets: Node[]; item: number | null } {
  const item = targetedPaintItemIndex(editor);
  return { item, targets: item === null ? effectTargets(editor) : appearanceOwners(editor) };
}

export function effectsAt(node: Node, item?: number | null): readonly Effect[] {
  return (item == null ? node.effects : effectiveAppearance(node)[item]?.effects) ?? [];
}

/** Returns the patch that changes the effects of a node or of one of its appearance items. */
export function effectsPatch(node: Node, item: number | null | undefined, effects: Effect[]): NodePatch {
  if (item == null) return { effects };
  const items = effectiveAppearance(node);
  return normalizeAppearance(
    node,
    items.map((each, i) => (i === item ? { ...each, effects } : each)),
  );
}
