import type { Document } from '../../core/document/document';

/**
 * The nodes that may look different since a version of the document's nodes, with everything around them; null when
 * that may be all.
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
      // Whatever it is, instances show it everywhere.
      if (node?.type === 'symbols' || (node?.type === 'group' && node.symbolDef)) return null;
      // What was deleted has changed its parent as well.
      layer ||= !node || node.type === 'layer';
      id = node?.parent;
    }
    // Swatches and patterns are used everywhere.
    if (id === 'root' && !layer) return null;
  }
  return seen;
}
