import { settleWithin } from '../base/settle-within';
import type { Document } from '../core/document/document';
import { walkArtwork } from '../core/document/document-view';
import { decodedImage, imagesMissedBy } from '../core/render/decoded-images';
import { thumbnailInSlices } from '../raster/thumbnail';

/** How long the pictures in a document may take to be decoded, in milliseconds. */
const IMAGE_WAIT = 800;

/** A small picture of one artboard as a PNG data URL; null when it can't be drawn. */
export async function renderThumbnail(
  doc: Document,
  { size = 256, artboard = 0 }: { size?: number; artboard?: number } = {},
): Promise<string | null> {
  const board = doc.artboards[artboard] ?? doc.artboards[0];
  if (!board) return null;
  try {
    const { loading } = imagesMissedBy(() =>
      walkArtwork(doc, node => void (node.type === 'image' && decodedImage(doc, node.asset))),
    );
    await settleWithin(loading, IMAGE_WAIT);
    // The browser would put off any other way until it has nothing else to do.
    return (await thumbnailInSlices(doc, board, size)).toDataURL();
  } catch {
    return null;
  }
}
