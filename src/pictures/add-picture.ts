import type { Document } from '../core/document/document';
import { newId } from '../core/document/ids';
import type { Asset } from '../core/document/node';
import { samePicture } from '../core/document/same-picture';
import { decodedImage, imagesMissedBy } from '../core/render/decoded-images';

/**
 * Gives a document a picture that no object shows yet, decoded, so that whoever shows it leaves no gap on the canvas.
 * Answers its id, or null for what is no picture.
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
