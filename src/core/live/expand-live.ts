import { copySubtrees, linkCopies } from '../document/copy-subtrees';
import type { Document } from '../document/document';
import type { DocumentView } from '../document/document-view';
import { newVirtualId } from '../document/ids';
import { insteadOf, standAlone } from '../document/in-place-of';
import type { Effect, GroupNode, Node, Subtree } from '../document/node';
import { onlyLeads } from '../document/painted-members';
import { generateLiveStrictly, resolveArtwork } from './generate-live';
import { GenerationCount } from './generation-count';
import { liveGeneratorOf } from './live-kinds';
import { hasPathEffectType } from './path-effect-registry';

/**
 * The plain nodes that stand for a live one: a group with the look that the live node had as a whole, holding its
 * artwork. Throws when the artwork can't be made, so that nobody replaces a drawing by nothing.
 */
export function expandLiveToNodes(doc: DocumentView, node: Node): Subtree {
  const kind = liveGeneratorOf(node);
  const source = kind?.expandNode?.(node) ?? node;
  const { items, vdoc } = kind?.expandArtwork
    ? new GenerationCount(null).run(() => resolveArtwork(doc, kind.expandArtwork!(doc, source)))
    : generateLiveStrictly(doc, source);
  const taken = new Set<string>();
  const nodes: Node[] = [];
  const originals = new Map<string, string>();

  const add = (record: Node, parent: string): string => {
    // Artwork may show one node several times; each showing becomes a node of its own.
    const id = taken.has(record.id) ? newVirtualId(record.id) : record.id;
    taken.add(id);
    const { source: original = record.id, ...plain } = record;
    originals.set(id, original);
    const at = nodes.push(plain as Node) - 1;
    // What leads the objects of a live group, and is never seen, has nothing to lead in a plain one.
    const isPlain = !liveGeneratorOf(record);
    const children = record.children?.flatMap(child => {
      const childRecord = (vdoc ?? doc).get(child);
      return childRecord && !(isPlain && onlyLeads(childRecord)) ? add(childRecord, id) : [];
    });
    nodes[at] = { ...plain, id, parent, ...(children && { children }) } as Node;
    return id;
  };

  const group = standInGroup(node);
  nodes.push(group);
  taken.add(group.id);
  nodes[0] = { ...group, children: items.map(item => add(item, group.id)) };
  const linked = linkCopies(nodes, ({ id }) => originals.get(id));
  return { root: group.id, nodes: nodes.map(made => linked.get(made.id) ?? made) };
}

/** Replaces a live node by plain ones, inside an open transaction. Answers the new top node, or null. */
export function expandLiveNode(doc: Document, id: string): Node | null {
  const kind = liveGeneratorOf(doc.get(id));
  if (!kind) return null;
  standAlone(doc, id);
  const node = doc.get(id)!;
  if (kind.expand) return kind.expand(doc, node);
  return replaceNode(doc, node, expandLiveToNodes(doc, node));
}

/** Puts a copy of a subtree in the place of a node, and under its id. */
export function replaceNode(doc: Document, node: Node, subtree: Subtree): Node {
  const index = doc.parentOf(node.id)?.children?.indexOf(node.id) ?? -1;
  doc.remove(node.id);
  const { node: made, descendants } = insteadOf(node, copySubtrees([subtree])[0]);
  return doc.insert(made, node.parent ?? 'root', index < 0 ? undefined : index, descendants);
}

/** The effects that a live node's artwork doesn't show by itself. */
export function effectsAroundArtwork(node: Node): Effect[] {
  const drawn = liveGeneratorOf(node)?.drawsEffect;
  return (node.effects ?? []).filter(({ type }) => type !== drawn && !hasPathEffectType(type));
}

/** An empty group that looks as a whole like the node: effects that the artwork has stay out. */
export function standInGroup(node: Node): GroupNode {
  const group: GroupNode = {
    id: newVirtualId(node.id),
    type: 'group',
    name: node.name || '',
    children: [],
    clip: false,
    hidden: false,
    locked: false,
  };
  if (node.opacity !== undefined) group.opacity = node.opacity;
  if (node.blendMode !== undefined) group.blendMode = node.blendMode;
  if (node.isolate !== undefined) group.isolate = node.isolate;
  if (node.knockout !== undefined) group.knockout = node.knockout;
  if (node.opacityMask) group.opacityMask = node.opacityMask;
  if (node.textWrap) group.textWrap = node.textWrap;
  const effects = effectsAroundArtwork(node);
  if (effects.length) group.effects = effects;
  return group;
}
