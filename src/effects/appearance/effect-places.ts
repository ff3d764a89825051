import { effectiveAppearance, normalizeAppearance } from '../../core/document/appearance';
import type { Effect, Node, NodePatch } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { appearanceOwners, selectedObjects, targetedPaintItemIndex } from './appearance-target';

/** The selected objects that effects are applied to. */
export function effectTargets(editor: Editor): Node[] {
  return selectedObjects(editor).flatMap(id => editor.doc.get(id) ?? []);
}

/** Where new effects go: to the fill or stroke that was chosen of the selected objects, else to the objects. */
export function newEffectPlaces(editor: Editor): { targets: Node[]; item: number | null } {
  const item = targetedPaintItemIndex(editor);
  return { item, targets: item === null ? effectTargets(editor) : appearanceOwners(editor) };
}

/** The effects of a node, or of one item of its appearance stack. */
export function effectsAt(node: Node, item?: number | null): readonly Effect[] {
  return (item == null ? node.effects : effectiveAppearance(node)[item]?.effects) ?? [];
}

/** The patch that gives a node, or one item of its stack, other effects. */
export function effectsPatch(node: Node, item: number | null | undefined, effects: Effect[]): NodePatch {
  if (item == null) return { effects };
  const items = effectiveAppearance(node);
  return normalizeAppearance(
    node,
    items.map((each, i) => (i === item ? { ...each, effects } : each)),
  );
}
