import type { Document } from '../core/document/document';
import { newId } from '../core/document/ids';
import type { Asset } from '../core/document/node';
import { samePicture } from '../core/document/same-picture';
import { decodedImage, imagesMissedBy } from '../core/render/decoded-images';

/**
 * Adds a decoded image to a document before any object shows it, which avoids a gap on the canvas. Returns
 * its asset id; null if the data is no valid image.
 */
export async function addPicture(doc: Document, asset: Asset): Promise<string | null> {
  const known = samePicture(doc, asset);
  const id = known ?? newId('img');
  if (!known) doc.assets.set(id, asset);
  await Promise.all(imagesMissedBy(() => decodedImage(doc, id)).loading);
  if (decodedImage(doc, id)) return id;
  if (!known) doc.assets.delete(id);
  return null;
}
