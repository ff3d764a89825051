import type { Node } from './node';

/** Maximum nesting of containers. Deeper trees would overflow the stack of recursive functions. */
const MAX_TREE_DEPTH = 1000;

/**
 * Repairs a tree of node records from outside, in place. Returns how many list entries were removed.
 *
 * Each id keeps only its first entry. Missing nodes, the root and invalid ids are removed from children
 * lists, and each listed node gets the right `parent`. The search starts at `root` and continues with
 * containers that it didn't reach, since some lie outside the root on purpose. Throws if containers are
 * nested more than `MAX_TREE_DEPTH` levels deep.
 */
export function repairTree(nodes: Map<string, Node>): number {
  const seen = new Set<string>();
  const parentOf = (id: string) => nodes.get(id)?.parent;
  let removed = 0;

  const visit = (startId: string) => {
    seen.add(startId);
    const open: [id: string, depth: number][] = [[startId, 0]];
    for (let entry = open.pop(); entry; entry = open.pop()) {
      const [id, depth] = entry;
      const node = nodes.get(id)!;
      if (!Array.isArray(node.children)) continue;
      const kept = node.children.filter(child => {
        if (typeof child !== 'string' || child === 'root' || seen.has(child) || !nodes.has(child))
          return false;
        seen.add(child);
        return true;
      });
      if (kept.length < node.children.length) {
        removed += node.children.length - kept.length;
        nodes.set(id, { ...node, children: kept } as Node);
      }
      if (kept.length && depth === MAX_TREE_DEPTH)
        throw new Error(`The artwork is nested more than ${MAX_TREE_DEPTH} levels deep.`);
      for (let i = kept.length - 1; i >= 0; i--) {
        const child = nodes.get(kept[i])!;
        if (child.parent !== id) nodes.set(kept[i], { ...child, parent: id });
        if (child.children) open.push([kept[i], depth + 1]);
      }
    }
  };

  const root = nodes.get('root');
  if (root) {
    if (root.parent != null) nodes.set('root', { ...root, parent: null });
    visit('root');
  }
  const unreached = [...nodes.keys()].filter(id => !seen.has(id) && Array.isArray(nodes.get(id)!.children));
  if (unreached.length) {
    const listed = new Set(unreached.flatMap(id => nodes.get(id)!.children!));
    const starts = [...unreached.filter(id => !listed.has(id)), ...unreached.filter(id => listed.has(id))];
    for (const id of starts) {
      if (seen.has(id)) continue;
      visit(id);
      if (isOwnAncestor(parentOf, id)) nodes.set(id, { ...nodes.get(id)!, parent: null });
    }
  }
  for (const [id, node] of nodes)
    if (!seen.has(id) && isOwnAncestor(parentOf, id)) nodes.set(id, { ...node, parent: null });
  return removed;
}

/** Whether the `parent` links of a node form a cycle. Loops that follow them would never end. */
export function isOwnAncestor(parentOf: (id: string) => string | null | undefined, id: string): boolean {
  const climbed = new Set<string>();
  for (let up = parentOf(id); up && !climbed.has(up); up = parentOf(up)) {
    if (up === id) return true;
    climbed.add(up);
  }
  return false;
}
