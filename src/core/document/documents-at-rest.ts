import { Document } from './document';

/** Documents as they were at some moment, which long work reads while the user goes on editing. */
export const documentsAtRest = new Set<Document>();

/** Runs work on a document as it is now. Records are shared, so that nothing is made a second time. */
export async function atRest<T>(doc: Document, work: (still: Document) => Promise<T>): Promise<T> {
  const still = new Document();
  for (const [id, node] of doc.nodes) {
    // How an area text is set depends on others, by which it is told from the one that is being edited.
    const isReshaped = node.type === 'text' && node.kind === 'area';
    still.nodes.set(id, isReshaped ? { ...node } : node);
  }
  for (const [id, asset] of doc.assets) still.assets.set(id, asset);
  documentsAtRest.add(still);
  try {
    return await work(still);
  } finally {
    documentsAtRest.delete(still);
  }
}
