import { clippingPathId } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/**
 * Copies each object, places the copy directly above it, selects the copies and returns their ids. Skips ids
 * that no longer exist. Must run inside a transaction.
 */
export function copyInPlace(editor: Editor, ids: readonly string[]): string[] {
  const copies = copyAbove(editor.doc, ids);
  editor.select(copies);
  return copies;
}

/**
 * Puts a copy directly above each node, or below it if the node is the clipping path of its group. `change`
 * may modify the copies.
 */
export function copyAbove(
  doc: Document,
  ids: readonly string[],
  change: (copy: Node) => Node = copy => copy,
): string[] {
  const originals = [...new Set(ids)].filter(id => doc.parentOf(id));
  const copies = doc
    .cloneSubtrees(originals)
    .map(({ node, descendants }) => ({ node: change(node), descendants }));
  const copyOf = new Map(originals.map((id, i) => [id, copies[i].node.id]));
  const parents = new Set(originals.map(id => doc.parentOf(id)!));
  for (const { node, descendants } of copies) doc.insert(node, node.parent!, undefined, descendants);
  // Rebuild each children list once: lists can be long and copies many.
  for (const parent of parents) {
    const clipping = clippingPathId(parent);
    const children = parent.children!.flatMap(id => {
      const copy = copyOf.get(id);
      if (!copy) return id;
      return id === clipping ? [copy, id] : [id, copy];
    });
    doc.update(parent.id, { children });
  }
  return [...copyOf.values()];
}
