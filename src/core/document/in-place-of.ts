import type { Document } from './document';
import type { Node, NodeBase, NodePatch } from './node';

/** Fields that say nothing of an object's looks, such as its link: it has them whatever it is turned into. */
export const lastingFields = new Set<keyof NodeBase>();

/** Those that an object has, unless something that was made of it has them already. */
export function lastingFieldsOf(node: Node, made: readonly Node[] = []): NodePatch {
  const fields = [...lastingFields].filter(
    name => node[name] !== undefined && !made.some(each => each[name] === node[name]),
  );
  return Object.fromEntries(fields.map(name => [name, node[name]]));
}

/**
 * Something new, with all below it, under the id of what it replaces: assets, links and whatever else names an object
 * go on finding it.
 */
export function inPlaceOf(
  id: string,
  { node, descendants }: { node: Node; descendants: readonly Node[] },
): { node: Node; descendants: Node[] } {
  const below = descendants.map(each => (each.parent === node.id ? { ...each, parent: id } : each));
  return { node: { ...node, id }, descendants: below };
}

/** The same for what is still there: the new object has of it what `inheritedFrom` says. */
export function insteadOf(
  old: Node,
  { node, descendants }: { node: Node; descendants: readonly Node[] },
): { node: Node; descendants: Node[] } {
  const heir = { ...node, ...inheritedFrom(old, [node, ...descendants]) } as Node;
  return inPlaceOf(old.id, { node: heir, descendants });
}

/** What is made of an object has its link and whatever else lasts, and text goes on flowing around it. */
export function inheritedFrom(old: Node, made: readonly Node[]): NodePatch {
  const { textWrap } = old;
  const flows = textWrap && !made.some(each => each.textWrap);
  return { ...lastingFieldsOf(old, made), ...(flows && { textWrap }) };
}

/**
 * Called in the open transaction before a node becomes other artwork that shows the same: what it shows of others, as a frame
 * does of its story, becomes its own.
 */
export const expansionHooks = new Set<(doc: Document, id: string) => void>();

export function standAlone(doc: Document, id: string): void {
  for (const hook of expansionHooks) hook(doc, id);
}

/** Gives a new node the id of one that is gone, inside an open transaction. */
export function renamedTo(doc: Document, id: string, made: Node): Node {
  const parent = doc.parentOf(made.id)!;
  const index = parent.children!.indexOf(made.id);
  const { node, descendants } = inPlaceOf(id, { node: made, descendants: doc.descendants(made.id) });
  doc.remove(made.id);
  return doc.insert(node, parent.id, index, descendants);
}
