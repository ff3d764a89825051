import { childRecords, type DocumentView, documentsElsewhere } from '../core/document/document-view';
import type { Node, TextNode } from '../core/document/node';
import { generateLive } from '../core/live/generate-live';
import { isLiveNode } from '../core/live/live-kinds';

/** The texts that a document shows without holding them as nodes, such as the labels of graphs and dimensions. */
export function generatedTexts(doc: DocumentView): TextNode[] {
  const texts: TextNode[] = [];
  const visit = (view: DocumentView, node: Node): void => {
    if (node.hidden) return;
    if (!isLiveNode(node)) {
      for (const child of childRecords(view, node)) visit(view, child);
      return;
    }
    const { items, vdoc } = generateLive(view, node);
    for (const item of items) {
      if (item.type === 'text') texts.push(item);
      visit(vdoc ?? view, item);
    }
  };
  for (const view of [doc, ...documentsElsewhere(doc)]) visit(view, view.root);
  return texts;
}
