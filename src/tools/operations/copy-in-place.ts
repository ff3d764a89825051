import type { Editor } from '../../core/editor/editor';

/**
 * Copies each object just above itself, selects the copies and answers their ids; what no longer exists is
 * skipped. Runs inside an open transaction.
 */
export function copyInPlace(editor: Editor, ids: readonly string[]): string[] {
  const { doc } = editor;
  const copies: string[] = [];
  for (const id of ids) {
    const parent = doc.parentOf(id);
    if (!parent?.children) continue;
    const { node, descendants } = doc.cloneSubtree(id);
    doc.insert(node, parent.id, parent.children.indexOf(id) + 1, descendants);
    copies.push(node.id);
  }
  editor.select(copies);
  return copies;
}
