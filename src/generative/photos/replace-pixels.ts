import type { RasterImage } from '../../base/raster-image';
import type { Document } from '../../core/document/document';
import type { Asset, ImageNode, NodePatch } from '../../core/document/node';
import { keepBitmap } from '../../core/render/decoded-images';
import { transactionsEnded } from '../../editing/operations/results';
import { addPicture } from '../../pictures/add-picture';
import { pixelsToDataUrl } from '../../raster/image-pixels';

interface NewPicture {
  /** The label of the undo step. */
  label: string;
  signal?: AbortSignal;
  /** Returns the image's new size and position, based on its current record. */
  patch?(image: ImageNode): NodePatch;
}

/** Replaces a placed image's pixels as one undo step. Returns false if the image has changed meanwhile. */
export async function replacePixels(
  doc: Document,
  { id, asset }: ImageNode,
  pixels: RasterImage,
  { label, signal, patch }: NewPicture,
): Promise<boolean> {
  const old = doc.assets.get(asset);
  const packed: Asset = { ...(await packPicture(pixels, old)), name: old?.name ?? '' };
  signal?.throwIfAborted();
  keepBitmap(packed, await createImageBitmap(new ImageData(pixels.data, pixels.width, pixels.height)));
  const added = await addPicture(doc, packed);
  await transactionsEnded(doc);
  const image = doc.get(id);
  if (!added || image?.type !== 'image' || image.asset !== asset) return false;
  doc.transact(label, () => doc.update(id, { asset: added, ...patch?.(image) } as NodePatch));
  return true;
}

const LOSSY = /^data:image\/(jpeg|webp)/;

/** Encodes pixels as a file. Photos stay lossy, since a PNG could be ten times as large. */
async function packPicture(pixels: RasterImage, old: Asset | undefined): Promise<Asset> {
  const isPhoto = LOSSY.test(old?.data ?? '') || LOSSY.test(`data:${old?.mime}`);
  const small = isPhoto ? await pixelsToDataUrl(pixels, 'image/webp') : '';
  // If it is about as small as the photo was, a PNG can't be smaller.
  const isSmall = small.startsWith('data:image/webp') && small.length < 2 * (old?.data.length ?? 0);
  const exact = isSmall ? '' : await pixelsToDataUrl(pixels);
  const data = small && (isSmall || small.length < exact.length) ? small : exact;
  return { data, mime: data.slice(5, data.indexOf(';')) };
}
