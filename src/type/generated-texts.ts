import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import { eachShown, type NeededArtwork } from '../core/live/settled-artwork';

/**
 * The texts that a document shows without holding them as nodes, such as the labels of graphs and dimensions. They are
 * known once all artwork is made, which is kept for whoever draws it next.
 */
export async function generatedTexts(doc: DocumentView, needed?: NeededArtwork): Promise<TextNode[]> {
  const texts: TextNode[] = [];
  await eachShown(
    doc,
    doc.root.children,
    (view, node) => {
      if (node.type === 'text' && view.get(node.id) !== node) texts.push(node);
    },
    { ...needed, asPicture: true },
  );
  return texts;
}
