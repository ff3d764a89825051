import type { Effect, GroupNode, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

declare module '../../core/document/node' {
  interface GroupNode {
    /** The group shows the result of a Pathfinder effect on its members, which stay editable. */
    compoundShape?: boolean;
  }
}

/** A live Shape Mode: a group with a Pathfinder effect. */
export interface CompoundShape extends GroupNode {
  effects: Effect[];
}

export function isCompoundShape(node: Node | null | undefined): node is CompoundShape {
  return node?.type === 'group' && !!node.compoundShape && modeEffect(node) !== undefined;
}

/** Returns the effect that combines the members. */
export function modeEffect(node: Node): Effect | undefined {
  return node.effects?.findLast(effect => effect.type === 'pathfinder');
}

/**
 * Returns the effects to keep when a node gets a new style. The Pathfinder effect of a compound shape defines
 * its shape, not its style.
 */
export function modeEffects(node: Node): Effect[] {
  return isCompoundShape(node) ? [modeEffect(node)!] : [];
}

/** Returns how the members are combined, or null for other nodes. */
export function compoundShapeKind(node: Node | null | undefined): string | null {
  return isCompoundShape(node) ? String(modeEffect(node)!.kind) : null;
}

export function selectedCompoundShapes(editor: Editor | null): CompoundShape[] {
  if (!editor) return [];
  return editor.summarize(
    'compoundShapes',
    'top',
    nodes => nodes.filter(isCompoundShape),
    parts => parts.flat(),
  );
}
