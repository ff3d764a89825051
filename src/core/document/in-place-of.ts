import type { Node } from './node';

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
