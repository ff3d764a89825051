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
 * Copies under fresh ids, but for those that `keeps` says are free. What is copied in one call stays connected; `ids` learns
 * which copy is whose. A subtree may come twice.
 */
export function copySubtrees(
  subtrees: readonly Subtree[],
  ids: Map<string, string> = new Map(),
  keeps: (id: string) => boolean = () => false,
): NodeCopy[] {
  const own = subtrees.map(({ nodes }) => {
    const copies = new Map(
      nodes.map(({ id, type }) => [id, keeps(id) && !ids.has(id) ? id : newId(type[0])]),
    );
    for (const [id, copy] of copies) ids.set(id, copy);
    return copies;
  });
  const links = linkFields();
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

/**
 * Nodes that were generated from linked ones and are to stay, linked among themselves: the first copy of one with the first
 * copy of the other, and so on. Answers those that change, by id.
 */
export function linkCopies(
  copies: readonly Node[],
  originalOf: (copy: Node) => string | undefined,
): Map<string, Node> {
  const links = linkFields();
  const linked = copies.filter(node => links.some(field => (node as FieldsOf)[field]));
  if (!linked.length) return new Map();
  const own = new Set(copies.map(({ id }) => id));
  const showings = new Map<string | undefined, string[]>();
  const turns = new Map<string, number>();
  for (const copy of copies) {
    const ids = showings.get(originalOf(copy)) ?? [];
    turns.set(copy.id, ids.push(copy.id) - 1);
    showings.set(originalOf(copy), ids);
  }
  const copyOf = (id: string, turn: number) => showings.get(id)?.[turn] ?? (own.has(id) ? id : undefined);
  return new Map(
    linked.map(node => {
      const fields = links.map(field => [
        field,
        copyOf((node as FieldsOf)[field] as string, turns.get(node.id)!),
      ]);
      return [node.id, { ...node, ...Object.fromEntries(fields) } as Node];
    }),
  );
}

type FieldsOf = Node & Record<string, unknown>;

const linkFields = () => [...copyHooks].flatMap(hook => hook.links);

function copyOf(
  node: Node,
  links: readonly string[],
  own: ReadonlyMap<string, string>,
  all: ReadonlyMap<string, string>,
): Node {
  const copy = { ...node, id: own.get(node.id)! } as FieldsOf;
  copy.parent = (node.parent && own.get(node.parent)) || node.parent;
  if (node.children) copy.children = node.children.flatMap(child => own.get(child) ?? []);
  for (const field of links) {
    const linked = copy[field];
    if (typeof linked === 'string') copy[field] = own.get(linked) ?? all.get(linked);
  }
  return copy;
}
