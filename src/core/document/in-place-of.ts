import type { Document } from './document';
import type { Node, NodeBase, NodePatch } from './node';

/**
 * Fields that don't affect the look of an object, such as its link. It keeps them whatever it is converted
 * to.
 */
export const lastingFields = new Set<keyof NodeBase>();

/** Returns the lasting fields of an object, except for those that an object made of it already has. */
export function lastingFieldsOf(node: Node, made: readonly Node[] = []): NodePatch {
  const fields = [...lastingFields].filter(
    name => node[name] !== undefined && !made.some(each => each[name] === node[name]),
  );
  return Object.fromEntries(fields.map(name => [name, node[name]]));
}

/**
 * Gives a new object, with its descendants, the id of the one that it replaces. Links and other references
 * stay valid.
 */
export function inPlaceOf(
  id: string,
  { node, descendants }: { node: Node; descendants: readonly Node[] },
): { node: Node; descendants: Node[] } {
  const below = descendants.map(each => (each.parent === node.id ? { ...each, parent: id } : each));
  return { node: { ...node, id }, descendants: below };
}

/** Like `inPlaceOf`, for an object that still exists: the new one also gets the fields of `inheritedFrom`. */
export function insteadOf(
  old: Node,
  { node, descendants }: { node: Node; descendants: readonly Node[] },
): { node: Node; descendants: Node[] } {
  const heir = { ...node, ...inheritedFrom(old, [node, ...descendants]) } as Node;
  return inPlaceOf(old.id, { node: heir, descendants });
}

/**
 * Returns the fields that an object passes on to what is made of it: its lasting fields and its text wrap.
 */
export function inheritedFrom(old: Node, made: readonly Node[]): NodePatch {
  const { textWrap } = old;
  const flows = textWrap && !made.some(each => each.textWrap);
  return { ...lastingFieldsOf(old, made), ...(flows && { textWrap }) };
}

/**
 * Called in the open transaction before a node is converted to artwork that looks the same. Content that it
 * shows of other nodes, such as the story of a text frame, has to become its own.
 */
export const expansionHooks = new Set<(doc: Document, id: string) => void>();

export function standAlone(doc: Document, id: string): void {
  for (const hook of expansionHooks) hook(doc, id);
}

/** Gives a new node the id of a deleted one, inside an open transaction. */
export function renamedTo(doc: Document, id: string, made: Node): Node {
  const parent = doc.parentOf(made.id)!;
  const index = parent.children!.indexOf(made.id);
  const { node, descendants } = inPlaceOf(id, { node: made, descendants: doc.descendants(made.id) });
  doc.remove(made.id);
  return doc.insert(node, parent.id, index, descendants);
}
