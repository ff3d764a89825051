import type { Editor } from '../../core/editor/editor';
import { placeAbove } from '../base/placement';

/**
 * Copies each object just above itself, selects the copies and answers their ids; what no longer exists is
 * skipped. Runs inside an open transaction.
 */
export function copyInPlace(editor: Editor, ids: readonly string[]): string[] {
  const { doc } = editor;
  const copies: string[] = [];
  for (const id of ids) {
    const place = placeAbove(doc, id);
    if (!place) continue;
    const { node, descendants } = doc.cloneSubtree(id);
    doc.insert(node, place.parentId, place.index, descendants);
    copies.push(node.id);
  }
  editor.select(copies);
  return copies;
}
