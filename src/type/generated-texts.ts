import type { DocumentView } from '../core/document/document-view';
import type { TextNode } from '../core/document/node';
import { eachShown, type NeededArtwork } from '../core/live/settled-artwork';

/**
 * Returns all texts in generated artwork, such as the labels of graphs and dimensions. Generates missing
 * artwork first.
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
