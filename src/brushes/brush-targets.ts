import { effectiveAppearance } from '../core/document/appearance';
import type { Document } from '../core/document/document';
import type { CompoundNode, Node, PathNode } from '../core/document/node';
import type { Mixed } from '../core/document/paint-types';
import { paintedMembers } from '../core/document/painted-members';
import type { Editor } from '../core/editor/editor';
import {
  appearanceOwners,
  type TargetedItem,
  targetedAppearanceItem,
} from '../effects/appearance/appearance-target';
import type {} from '../engines/brushes/brush';
import { MIXED } from '../engines/paint/paint';

/**
 * Returns the unlocked paths in the selection, to which brushes and width profiles apply. Compound paths are
 * treated as a whole.
 */
export function brushTargets(editor: Editor | null): readonly (PathNode | CompoundNode)[] {
  if (!editor) return [];
  return editor.summarize(
    'brushTargets',
    'top',
    nodes => targetsAmong(editor.doc, nodes),
    lists => (lists.length === 1 ? lists[0] : [...new Set(lists.flat())]),
  );
}

/** Returns the stroke selected in the Appearance panel. Stroke commands then only apply to this one. */
export function targetedStrokeItem(editor: Editor | null): TargetedItem | null {
  const targeted = editor && targetedAppearanceItem(editor);
  return targeted?.item.type === 'stroke' ? targeted : null;
}

/** The relevant fields of a stroke, for both nodes and appearance items. */
type Stroke = Pick<Node, 'brush' | 'widthProfile'>;

interface CommonOptions<T> {
  isSame?(a: T, b: T): boolean;
  /** Whether a node's own stroke is included. */
  counts?(node: Node): unknown;
}

/**
 * Returns the common value of all selected strokes, `MIXED` if they differ, or undefined if there are none.
 * Results are cached under `key`.
 */
export function commonOfStrokes<T>(
  editor: Editor | null,
  key: string,
  read: (stroke: Stroke) => T,
  { isSame = Object.is, counts = () => true }: CommonOptions<T> = {},
): T | Mixed | undefined {
  if (!editor) return undefined;
  const join = (answers: readonly (T | Mixed | undefined)[]): T | Mixed | undefined => {
    const given = answers.filter(answer => answer !== undefined);
    const [first] = given;
    const isFirst = (each: T | Mixed | undefined) =>
      each === first || (each !== MIXED && first !== MIXED && isSame(each as T, first as T));
    return given.every(isFirst) ? first : MIXED;
  };
  const targeted = targetedStrokeItem(editor);
  if (targeted)
    return join(appearanceOwners(editor).map(owner => read(effectiveAppearance(owner)[targeted.index])));
  const ofNodes = (nodes: readonly Node[]) => join(targetsAmong(editor.doc, nodes).filter(counts).map(read));
  return editor.summarize(`strokes:${key}`, 'top', ofNodes, join);
}

/** Returns the id of the common brush, null for plain strokes, or undefined without strokes. */
export function currentBrushIdOf(editor: Editor | null): string | Mixed | null | undefined {
  return commonOfStrokes(editor, 'brush', ({ brush }) => brush?.id || null);
}

function targetsAmong(doc: Document, nodes: readonly Node[]): (PathNode | CompoundNode)[] {
  const targets = new Set<PathNode | CompoundNode>();
  const visit = (node: Node): void => {
    if (node.locked) return;
    if (node.type === 'group' || node.type === 'layer') paintedMembers(doc, node).forEach(visit);
    else if (node.type === 'path') {
      const parent = doc.parentOf(node.id);
      if (parent?.type !== 'compound') targets.add(node);
      else if (!parent.locked) targets.add(parent);
    } else if (node.type === 'compound') targets.add(node);
  };
  for (const node of nodes) visit(node);
  return [...targets];
}
