import type { Document } from './document';
import { newId } from './ids';
import type { Node, Subtree } from './node';

/** What a feature knows about nodes that name others. */
export interface CopyHook {
  /**
   * Fields that hold the id of another node. In copies they name the copy made with them; where the other node wasn't
   * copied, they name none.
   */
  links: readonly string[];
  /** Answers a copy whose links stand deeper in its record, naming what `copyOf` answers for them. */
  relink?(copy: Node, copyOf: (id: string) => string | undefined): Node;
  /** Answers other records for copied nodes that say something only together with nodes that aren't copied. */
  detach(doc: Document, nodes: ReadonlyMap<string, Node>): Node[];
}

/** Every copy passes here, whether it stays in its document, is pasted into another one or waits in a clipboard. */
export const copyHooks = new Set<CopyHook>();

/** A node that isn't inserted yet, with all that it holds. */
export interface NodeCopy {
  node: Node;
  descendants: Node[];
}

/** Records that say all by themselves, in the place of those that said it with the help of others. */
export function detachSubtrees(doc: Document, subtrees: Subtree[]): Subtree[] {
  const nodes = new Map(subtrees.flatMap(subtree => subtree.nodes.map(node => [node.id, node])));
  const changed = new Map(
    [...copyHooks].flatMap(hook => hook.detach(doc, nodes)).map(node => [node.id, node]),
  );
  if (!changed.size) return subtrees;
  return subtrees.map(({ root, nodes }) => ({
    root,
    nodes: nodes.map(node => changed.get(node.id) ?? node),
  }));
}

/**
 * Copies under fresh ids. What is copied in one call stays connected; `ids` learns which copy is whose. A subtree may
 * come twice.
 */
export function copySubtrees(subtrees: readonly Subtree[], ids: Map<string, string> = new Map()): NodeCopy[] {
  const own = subtrees.map(({ nodes }) => new Map(nodes.map(({ id, type }) => [id, newId(type[0])])));
  for (const copies of own) for (const [id, copy] of copies) ids.set(id, copy);
  const links = [...copyHooks].flatMap(hook => hook.links);
  return subtrees.map(({ nodes }, i) => {
    const idOf = (id: string) => own[i].get(id) ?? ids.get(id);
    const [node, ...descendants] = nodes.map(each => relinked(copyOf(each, links, own[i], ids), idOf));
    return { node, descendants };
  });
}

/** A copy in which also what stands deeper in the record names copies. */
export function relinked(copy: Node, copyOf: (id: string) => string | undefined): Node {
  let linked = copy;
  for (const { relink } of copyHooks) if (relink) linked = relink(linked, copyOf);
  return linked;
}

function copyOf(
  node: Node,
  links: readonly string[],
  own: ReadonlyMap<string, string>,
  all: ReadonlyMap<string, string>,
): Node {
  const copy = { ...node, id: own.get(node.id)! } as Node & Record<string, unknown>;
  copy.parent = (node.parent && own.get(node.parent)) || node.parent;
  if (node.children) copy.children = node.children.flatMap(child => own.get(child) ?? []);
  for (const field of links) {
    const linked = copy[field];
    if (typeof linked === 'string') copy[field] = own.get(linked) ?? all.get(linked);
  }
  return copy;
}
