import type { Node } from '../../core/document/node';
import { sameValues } from '../../core/live/generate-live';

/** The last copy of each object, by its id. */
const copies = new Map<string, Node>();
const MOST_KEPT = 500;

/**
 * An object without its 3D effect, and without what is done with it as a whole. The same record comes again as long as
 * nothing else of the object changes, so that whatever was made of it is found again while the object is being turned.
 */
export function flatCopyOf(node: Node): Node {
  const copy = {
    ...node,
    opacity: 1,
    blendMode: 'normal',
    opacityMask: undefined,
    effects: (node.effects ?? []).filter(effect => effect?.type !== 'threeD'),
  } as Node;
  const known = copies.get(node.id);
  const same = known && isSameRecord(known, copy) ? known : copy;
  copies.delete(node.id);
  copies.set(node.id, same);
  for (const oldest of copies.keys()) {
    if (copies.size <= MOST_KEPT) break;
    copies.delete(oldest);
  }
  return same;
}

function isSameRecord(a: Node, b: Node): boolean {
  const [before, after] = [a, b].map(({ effects: _, ...fields }) => fields as Record<string, unknown>);
  const keys = Object.keys(after);
  return (
    keys.length === Object.keys(before).length &&
    keys.every(key => before[key] === after[key]) &&
    sameValues(a.effects ?? [], b.effects ?? [])
  );
}
