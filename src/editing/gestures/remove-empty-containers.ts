import type { Document } from '../../core/document/document';

/**
 * Removes the given groups and compound paths if they are empty, and then their parents if these became
 * empty. Never removes `stopId`, usually the isolated object.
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
