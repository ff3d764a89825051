import type { Document } from '../../core/document/document';

/**
 * Removes the groups and compound paths that an edit has emptied, and those around them that become empty with them.
 * `stopId`, usually the isolated object, stays.
 */
export function removeEmptyContainers(doc: Document, ids: Iterable<string>, stopId: string | null): void {
  for (const id of ids) {
    let node = doc.get(id);
    while (node && node.id !== stopId && (node.type === 'group' || node.type === 'compound')) {
      if (node.children.length) break;
      const { parent } = node;
      doc.remove(node.id);
      node = parent ? doc.get(parent) : undefined;
    }
  }
}
