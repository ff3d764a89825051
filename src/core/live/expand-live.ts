import { copySubtrees, linkCopies } from '../document/copy-subtrees';
import { createGroup } from '../document/create-node';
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
 * Returns plain nodes that replace a live one: a group with the live node's overall look, containing its
 * artwork. Throws if the artwork can't be generated, so that a drawing is never replaced by nothing.
 */
export function expandLiveToNodes(doc: DocumentView, node: Node): Subtree {
  const kind = liveGeneratorOf(node);
  const { items, vdoc } = kind?.expandArtwork
    ? new GenerationCount(null).run(() => resolveArtwork(doc, kind.expandArtwork!(doc, node)))
    : generateLiveStrictly(doc, node);
  const taken = new Set<string>();
  const nodes: Node[] = [];
  const originals = new Map<string, string>();

  const add = (record: Node, parent: string): string => {
    // Artwork can show one node several times. Each needs an id of its own.
    const id = taken.has(record.id) ? newVirtualId(record.id) : record.id;
    taken.add(id);
    const { source: original = record.id, ...plain } = record;
    originals.set(id, original);
    const at = nodes.push(plain as Node) - 1;
    // Paths that only guide the objects of a live group are useless in a plain one.
    const isPlain = !liveGeneratorOf(record);
    const children = record.children?.flatMap(child => {
      const childRecord = vdoc.get(child);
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

/** Replaces a live node by plain ones, inside an open transaction. Returns the new top node, or null. */
export function expandLiveNode(doc: Document, id: string): Node | null {
  const kind = liveGeneratorOf(doc.get(id));
  if (!kind) return null;
  standAlone(doc, id);
  const node = doc.get(id)!;
  if (kind.expand) return kind.expand(doc, node);
  return replaceNode(doc, node, expandLiveToNodes(doc, node));
}

/** Replaces a node by a copy of a subtree, which gets the node's id. */
export function replaceNode(doc: Document, node: Node, subtree: Subtree): Node {
  const index = doc.parentOf(node.id)?.children?.indexOf(node.id) ?? -1;
  doc.remove(node.id);
  const { node: made, descendants } = insteadOf(node, copySubtrees([subtree])[0]);
  return doc.insert(made, node.parent ?? 'root', index < 0 ? undefined : index, descendants);
}

/** Returns the effects of a live node that its artwork doesn't already include. */
export function effectsAroundArtwork(node: Node): Effect[] {
  const drawn = liveGeneratorOf(node)?.drawsEffect;
  return (node.effects ?? []).filter(({ type }) => type !== drawn && !hasPathEffectType(type));
}

/**
 * Returns an empty group with the overall look of a node. Leaves out effects that the artwork already
 * includes.
 */
export function standInGroup(node: Node): GroupNode {
  const look = LOOK_OF_WHOLE.filter(name => node[name] !== undefined).map(name => [name, node[name]]);
  const effects = effectsAroundArtwork(node);
  return createGroup([], {
    id: newVirtualId(node.id),
    name: node.name || '',
    ...Object.fromEntries(look),
    ...(effects.length && { effects }),
  });
}

const LOOK_OF_WHOLE = ['opacity', 'blendMode', 'isolate', 'knockout', 'opacityMask', 'textWrap'] as const;
