import type { Effect, GroupNode, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

declare module '../../core/document/node' {
  interface GroupNode {
    /** The group shows what a Pathfinder effect makes of its members, which stay editable. */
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

/** The effect that decides how the members are combined. */
export function modeEffect(node: Node): Effect | undefined {
  return node.effects?.findLast(effect => effect.type === 'pathfinder');
}

/** What stays when a node gets another look: what a compound shape cuts away is no matter of style. */
export function modeEffects(node: Node): Effect[] {
  return isCompoundShape(node) ? [modeEffect(node)!] : [];
}

/** How the members are combined, or null. */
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
