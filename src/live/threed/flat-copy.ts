import { sameItems } from '../../base/equal';
import type { Node } from '../../core/document/node';

/** The flat copy of each node record. Copies are freed together with their nodes. */
const copies = new WeakMap<Node, Node>();
/** The record that was last copied, by object id. */
const latest = new Map<string, WeakRef<Node>>();
const MOST_KEPT = 500;

/**
 * Returns a copy of an object without its 3D effect, opacity, blend mode and mask. Returns the same record
 * until anything else changes, so that caches for it stay valid while the object is rotated.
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
  // Undo steps keep earlier records alive, whose cached solids would fill the memory.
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
    sameItems(a.effects ?? [], b.effects ?? [])
  );
}
