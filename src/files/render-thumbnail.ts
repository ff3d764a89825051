import { settleWithin } from '../base/settle-within';
import type { Document } from '../core/document/document';
import { walkArtwork } from '../core/document/document-view';
import { decodedImage, imagesMissedBy } from '../core/render/decoded-images';
import { thumbnailInSlices } from '../raster/thumbnail';

/** Maximum time for decoding the images in a document, in milliseconds. */
const IMAGE_WAIT = 800;

/** Renders a thumbnail of the first artboard as a PNG data URL. Returns null if that fails. */
export async function renderThumbnail(doc: Document, { size = 256 } = {}): Promise<string | null> {
  const [board] = doc.artboards;
  if (!board) return null;
  try {
    const { loading } = imagesMissedBy(() =>
      walkArtwork(doc, node => void (node.type === 'image' && decodedImage(doc, node.asset))),
    );
    await settleWithin(loading, IMAGE_WAIT);
    // `toDataURL` works at once. Browsers delay the asynchronous methods until they are idle.
    return (await thumbnailInSlices(doc, board, size)).toDataURL();
  } catch {
    return null;
  }
}
