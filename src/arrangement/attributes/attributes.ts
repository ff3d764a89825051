import { createCompound, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { inPlaceOf } from '../../core/document/in-place-of';
import type { CompoundNode, Node, NodePatch, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { signedArea } from '../../core/geometry/curves';
import { paintTargets } from '../../editing/operations/apply-paint';
import { lookOf } from '../../editing/operations/results';
import { reversePaths } from '../../editing/operations/reverse-paths';

declare module '../../core/document/node' {
  interface NodeBase {
    /** Whether the center is marked while the object is selected. */
    showCenter?: boolean;
    /** The shape of the link in an image map. */
    imageMap?: 'none' | 'rect' | 'polygon';
    /** The link target in exported files. */
    url?: string;
    /** Notes about the object. */
    notes?: string;
  }
}

/** The attributes with their default values, which aren't stored. */
const ATTRIBUTE_DEFAULTS = {
  overprintFill: false,
  overprintStroke: false,
  showCenter: false,
  imageMap: 'none' as 'none' | 'rect' | 'polygon',
  url: '',
  notes: '',
};
type Attributes = typeof ATTRIBUTE_DEFAULTS;
export type AttributeKey = keyof Attributes;

export function attributeOf<K extends AttributeKey>(node: Node, key: K): Attributes[K] {
  return (node[key] ?? ATTRIBUTE_DEFAULTS[key]) as Attributes[K];
}

export function topSelected(editor: Editor, ids = editor.topSelection()): Node[] {
  return ids.flatMap(id => editor.doc.get(id) ?? []);
}

/**
 * Sets an attribute of nodes as one undo step and returns the number of changed nodes. Consecutive changes of
 * a text are combined.
 */
export function setObjectAttribute<K extends AttributeKey>(
  doc: Document,
  nodes: readonly Node[],
  key: K,
  value: Attributes[K],
  label = 'Attributes',
): number {
  const patches = new Map<string, NodePatch>();
  const stored = value === ATTRIBUTE_DEFAULTS[key] ? undefined : value;
  for (const node of nodes) if (attributeOf(node, key) !== value) patches.set(node.id, { [key]: stored });
  const coalesce = key === 'notes' || key === 'url' ? `attr-${key}` : null;
  if (patches.size) doc.transact(label, () => doc.updateAll(patches), { coalesce });
  return patches.size;
}

/** Returns the selected paths and compound paths, including those in groups. */
export function selectedPathNodes(editor: Editor): (PathNode | CompoundNode)[] {
  return paintTargets(editor).filter(node => node.type === 'path' || node.type === 'compound');
}

export type PathDirection = 'cw' | 'ccw';

/** Returns the direction of a path on screen, or null if it has no area. */
export function pathDirection(node: Node): PathDirection | null {
  if (node.type !== 'path') return null;
  const area = signedArea(node.anchors);
  if (Math.abs(area) < 1e-9) return null;
  return area > 0 ? 'cw' : 'ccw';
}

/** The path itself, or the members of a compound path. */
export function partsOf(doc: Document, node: Node): Node[] {
  return node.type === 'compound' ? doc.children(node.id) : [node];
}

/**
 * Sets the direction of all paths in the nodes and returns the number of reversed paths. Must run inside a
 * transaction.
 */
export function setPathDirection(doc: Document, nodes: readonly Node[], wanted: PathDirection): number {
  const turned = nodes
    .flatMap(node => partsOf(doc, node))
    .filter((part): part is PathNode => {
      const direction = pathDirection(part);
      return !!direction && direction !== wanted;
    });
  reversePaths(doc, turned);
  return turned.length;
}

/**
 * Sets the fill rule of the selected paths. Only compound paths have one, so a single path becomes a compound
 * path with the same id.
 */
export function setFillRule(editor: Editor, fillRule: CompoundNode['fillRule']): void {
  const { doc } = editor;
  const nodes = selectedPathNodes(editor).filter(node => fillRuleOfNode(node) !== fillRule);
  if (!nodes.length) return;
  const selection = [...editor.selection];
  doc.transact('Fill Rule', () => {
    for (const node of nodes)
      if (node.type === 'compound') doc.update(node.id, { fillRule });
      else makeCompoundOf(doc, node, fillRule);
    editor.select(selection);
  });
}

export function fillRuleOfNode(node: Node): CompoundNode['fillRule'] {
  return (node.type === 'compound' && node.fillRule) || 'nonzero';
}

function makeCompoundOf(doc: Document, path: PathNode, fillRule: CompoundNode['fillRule']): void {
  const { id, anchors, closed, shape, hidden, locked } = path;
  const parent = doc.parentOf(id)!;
  const index = parent.children!.indexOf(id);
  const member = createPath(anchors, closed, {}, { shape });
  const look = { ...lookOf(path), hidden, locked, fillRule } as Partial<CompoundNode>;
  const compound = createCompound([member.id], {}, look);
  const descendants = [{ ...member, parent: compound.id }];
  const made = inPlaceOf(id, { node: compound, descendants });
  doc.remove(id);
  doc.insert(made.node, parent.id, index, made.descendants);
}
