import { type DocumentView, walkArtwork } from '../../core/document/document-view';
import type { Asset } from '../../core/document/node';
import { MAX_DECODED_BYTES } from './write-document';

/** Whether the pictures of a document by themselves are more than a file can hold. */
export function picturesExceedFile(doc: DocumentView): boolean {
  const shown = new Set<string>();
  walkArtwork(doc, node => void (node.type === 'image' && shown.add(node.asset)));
  let size = 0;
  for (const id of shown) size += doc.assets.get(id)?.data.length ?? 0;
  return size > MAX_DECODED_BYTES;
}

/** The id under which a document has the same picture already. */
export function samePicture(doc: DocumentView, { data }: Asset): string | undefined {
  for (const [id, asset] of doc.assets) if (asset.data === data) return id;
  return undefined;
}
