import type { Document } from './document';
import { newId } from './ids';
import type { Node, Subtree } from './node';

/** Tells how to copy nodes that refer to other nodes. */
export interface CopyHook {
  /**
   * Fields that hold the id of another node. In a copy they refer to the copy of that node, or to none if it
   * wasn't copied.
   */
  links: readonly string[];
  /**
   * Replaces ids that are nested deeper in a copied record by the results of `copyOf`. Returns the new
   * record.
   */
  relink?(copy: Node, copyOf: (id: string) => string | undefined): Node;
  /** Returns replacements for copied nodes that depend on nodes outside the copy. */
  detach(doc: Document, nodes: ReadonlyMap<string, Node>): Node[];
}

/**
 * Applies to every copy, whether it stays in its document, is pasted into another one or waits in a
 * clipboard.
 */
export const copyHooks = new Set<CopyHook>();

/** A copied node that isn't inserted yet, with its descendants. */
export interface NodeCopy {
  node: Node;
  descendants: Node[];
}

/** Makes subtrees independent of nodes outside them. */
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
 * Copies subtrees with new ids, except for ids that `keeps` accepts. Links within one call are kept. The
 * same subtree may be passed twice.
 */
export function copySubtrees(
  subtrees: readonly Subtree[],
  keeps: (id: string) => boolean = () => false,
): NodeCopy[] {
  const ids = new Map<string, string>();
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

/** Replaces ids that are nested deeper in a copied record. */
export function relinked(copy: Node, copyOf: (id: string) => string | undefined): Node {
  let linked = copy;
  for (const { relink } of copyHooks) if (relink) linked = relink(linked, copyOf);
  return linked;
}

/**
 * Links generated nodes among themselves, as their originals are linked. If the originals were generated
 * several times, first copies link to first copies, and so on. Returns the changed nodes by id.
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
