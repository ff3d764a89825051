import type { Document } from '../../core/document/document';

/**
 * Returns the ids of all nodes whose appearance may have changed since `version`, including their ancestors.
 * Returns null if any node may be affected.
 */
export function changedLooks(doc: Document, version: number): ReadonlySet<string> | null {
  const changes = doc.nodes.changesSince(version);
  if (!changes) return null;
  const seen = new Set<string>();
  for (const changed of changes) {
    let id: string | null | undefined = changed;
    let layer = false;
    while (id && id !== 'root' && !seen.has(id)) {
      seen.add(id);
      const node = doc.get(id);
      // A changed symbol affects all its instances.
      if (node?.type === 'symbols' || (node?.type === 'group' && node.symbolDef)) return null;
      // A deleted node has changed its parent, too.
      layer ||= !node || node.type === 'layer';
      id = node?.parent;
    }
    // Swatches and patterns can be used anywhere.
    if (id === 'root' && !layer) return null;
  }
  return seen;
}
