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
 * The objects that brushes and width profiles are given to: the paths under the selection without locked ones. A
 * compound path is painted as a whole.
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

/** The stroke of a stack that is chosen in the Appearance panel. What is done to strokes is done to it alone. */
export function targetedStrokeItem(editor: Editor | null): TargetedItem | null {
  const targeted = editor && targetedAppearanceItem(editor);
  return targeted?.item.type === 'stroke' ? targeted : null;
}

/** What is asked of a stroke, whether it is an object's own or one of its stack. */
type Stroke = Pick<Node, 'brush' | 'widthProfile'>;

interface CommonOptions<T> {
  isSame?(a: T, b: T): boolean;
  /** Whether an object's own stroke is asked. */
  counts?(node: Node): unknown;
}

/**
 * What all strokes answer that an edit of brushes or widths would change, `MIXED` where they differ; undefined when
 * there are none. What is asked is remembered under `key`.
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

/** The id of the brush that the strokes have in common, null for plain ones; undefined without strokes. */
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
