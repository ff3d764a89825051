import type { Node } from '../document/node';

const reported = new WeakSet<Node>();

/** Tells once a record that a node can't be measured or drawn; it is left out, and everything else goes on. */
export function warnOfDamage(node: Node, error: unknown): void {
  if (reported.has(node)) return;
  reported.add(node);
  console.warn(`Left out the damaged ${node.type} ${node.id}`, error);
}

/** Whether a record was found damaged: such a node has no bounds and isn't shown. */
export function isDamaged(node: Node): boolean {
  return reported.has(node);
}
