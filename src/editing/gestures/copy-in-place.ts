import { clippingPathId } from '../../core/document/clipping-path';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/**
 * Copies each object just above itself, selects the copies and answers their ids; what no longer exists is
 * skipped. Runs inside an open transaction.
 */
export function copyInPlace(editor: Editor, ids: readonly string[]): string[] {
  const copies = copyAbove(editor.doc, ids);
  editor.select(copies);
  return copies;
}

/** Puts a copy of each node right above it, or below it where it clips its group; `change` may alter the copies. */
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
  // All places are found in one go, since lists can be long and copies many.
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
