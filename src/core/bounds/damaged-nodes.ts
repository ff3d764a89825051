import type { Node } from '../document/node';

const reported = new WeakSet<Node>();

/** Logs once for each record that a node can't be measured or drawn. The node is left out. */
export function warnOfDamage(node: Node, error: unknown): void {
  if (reported.has(node)) return;
  reported.add(node);
  console.warn(`Left out the damaged ${node.type} ${node.id}`, error);
}

/** Whether a record was found damaged. Such a node has no bounds and isn't shown. */
export function isDamaged(node: Node): boolean {
  return reported.has(node);
}
