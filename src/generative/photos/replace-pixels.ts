import type { RasterImage } from '../../base/raster-image';
import type { Document } from '../../core/document/document';
import type { Asset, ImageNode, NodePatch } from '../../core/document/node';
import { keepBitmap } from '../../core/render/decoded-images';
import { transactionsEnded } from '../../engines/geometry/results';
import { addPicture } from '../../pictures/add-picture';
import { pixelsToDataUrl } from '../../raster/image-pixels';

export interface NewPicture {
  /** The undo text. */
  label: string;
  /** The key of the undo step that takes in several pictures, one after the other. */
  step?: string;
  signal?: AbortSignal;
  /** The size and place of the image with the new picture, from the record as it is by then. */
  patch?(image: ImageNode): NodePatch;
}

/**
 * Gives a placed image other pixels, once these are packed. Answers false where the image is gone by then, or shows
 * something else.
 */
export async function replacePixels(
  doc: Document,
  { id, asset }: ImageNode,
  pixels: RasterImage,
  { label, step, signal, patch }: NewPicture,
): Promise<boolean> {
  const old = doc.assets.get(asset);
  const packed: Asset = { ...(await packPicture(pixels, old)), name: old?.name ?? '' };
  signal?.throwIfAborted();
  await transactionsEnded(doc);
  const image = doc.get(id) as ImageNode | undefined;
  if (image?.type !== 'image' || image.asset !== asset) return false;
  keepBitmap(packed, await createImageBitmap(new ImageData(pixels.data, pixels.width, pixels.height)));
  const added = await addPicture(doc, packed);
  await transactionsEnded(doc);
  const now = doc.get(id) as ImageNode | undefined;
  if (!added || now?.type !== 'image' || now.asset !== asset) return false;
  if (step) doc.continueStep(step);
  doc.transact(label, () => doc.update(id, { asset: added, ...patch?.(now) } as NodePatch), {
    coalesce: step,
  });
  return true;
}

const LOSSY = /^data:image\/(jpeg|webp)/;

/** Pixels as a file. A photo doesn't become ten times as large only because a part of it is transparent now. */
async function packPicture(pixels: RasterImage, old: Asset | undefined): Promise<Asset> {
  const isPhoto = LOSSY.test(old?.data ?? '') || LOSSY.test(`data:${old?.mime}`);
  const small = isPhoto ? await pixelsToDataUrl(pixels, 'image/webp') : '';
  // Where it is about as small as the photo was, no PNG can be smaller.
  const isSmall = small.startsWith('data:image/webp') && small.length < 2 * (old?.data.length ?? 0);
  const exact = isSmall ? '' : await pixelsToDataUrl(pixels);
  const data = small && (isSmall || small.length < exact.length) ? small : exact;
  return { data, mime: data.slice(5, data.indexOf(';')) };
}
