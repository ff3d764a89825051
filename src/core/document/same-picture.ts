import type { DocumentView } from './document-view';
import type { Asset } from './node';

/** The id under which a document has the same picture already. */
export function samePicture(doc: DocumentView, { data }: Asset): string | undefined {
  for (const [id, asset] of doc.assets) if (asset.data === data) return id;
  return undefined;
}
