import type { Node } from '../../core/document/node';
import { sameValues } from '../../core/live/generate-live';

/** The copy of each object. Nothing else keeps it, so that it goes with the object when the document is closed. */
const copies = new WeakMap<Node, Node>();
/** The record of which the last copy was made, by the id of the object. */
const latest = new Map<string, WeakRef<Node>>();
const MOST_KEPT = 500;

/**
 * An object without its 3D effect, and without what is done with it as a whole. The same record comes again as long as
 * nothing else of the object changes, so that whatever was made of it is found again while the object is being turned.
 */
export function flatCopyOf(node: Node): Node {
  const before = latest.get(node.id)?.deref();
  const known = before && copies.get(before);
  if (known && before === node) return known;
  const copy = {
    ...node,
    opacity: 1,
    blendMode: 'normal',
    opacityMask: undefined,
    effects: (node.effects ?? []).filter(effect => effect?.type !== 'threeD'),
  } as Node;
  const same = known && isSameRecord(known, copy) ? known : copy;
  // Steps of the history hold earlier records, whose solids would fill the memory.
  if (before) copies.delete(before);
  copies.set(node, same);
  latest.delete(node.id);
  latest.set(node.id, new WeakRef(node));
  for (const oldest of latest.keys()) {
    if (latest.size <= MOST_KEPT) break;
    const gone = latest.get(oldest)?.deref();
    if (gone) copies.delete(gone);
    latest.delete(oldest);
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
