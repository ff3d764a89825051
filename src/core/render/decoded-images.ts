import { Emitter } from '../../base/emitter';
import { isRasterData } from '../../base/raster-data';
import type { DocumentView } from '../document/document-view';
import type { Asset } from '../document/node';

/** Tells everyone who shows images that one more can be drawn. */
export const imageLoadHook = new Emitter<{ ready: Asset }>();

const images = new WeakMap<Asset, HTMLImageElement | null>();
const decoding = new WeakSet<Asset>();

/** The picture of an image asset, or null until it is decoded; the first request starts that. */
export function decodedImage(doc: DocumentView, assetId: string): HTMLImageElement | null {
  const asset = doc.assets.get(assetId);
  if (!asset) return null;
  const known = images.get(asset);
  if (known !== undefined) return known;
  images.set(asset, null);
  decoding.add(asset);
  void decode(asset).finally(() => decoding.delete(asset));
  return null;
}

/** Whether a picture that was asked for may still come. */
export function isDecoding(doc: DocumentView, assetId: string): boolean {
  const asset = doc.assets.get(assetId);
  return !!asset && decoding.has(asset);
}

/** A picture that can't be decoded stays missing; it is not tried again. */
async function decode(asset: Asset): Promise<void> {
  // A document may hold any text here. Only this page itself can have made a blob's address.
  if (!asset.data.startsWith('blob:') && !isRasterData(asset.data)) return;
  const image = new Image();
  image.src = asset.data;
  try {
    await image.decode();
  } catch {
    return;
  }
  images.set(asset, image);
  imageLoadHook.emit('ready', asset);
}
