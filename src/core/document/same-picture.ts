import type { DocumentView } from './document-view';
import type { Asset } from './node';

/** Returns the id of the asset with the same data, if the document has one. */
export function samePicture(doc: DocumentView, { data }: Asset): string | undefined {
  for (const [id, asset] of doc.assets) if (asset.data === data) return id;
  return undefined;
}
