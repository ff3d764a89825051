import { Emitter } from '../../base/emitter';
import { isRasterData } from '../../base/raster-data';
import type { DocumentView } from '../document/document-view';
import type { Asset } from '../document/node';

/** Tells everyone who shows images that one more can be drawn. */
export const imageLoadHook = new Emitter<{ ready: Asset }>();

/** A promise while the picture is being decoded, null when it can't be. */
const images = new WeakMap<Asset, HTMLImageElement | Promise<void> | null>();

/** What `imagesMissedBy` is collecting. */
let missed: Set<Promise<void>> | undefined;

/** The picture of an image asset, or null until it is decoded; the first request starts that. */
export function decodedImage(doc: DocumentView, assetId: string): HTMLImageElement | null {
  const asset = doc.assets.get(assetId);
  if (!asset) return null;
  let image = images.get(asset);
  if (image === undefined) {
    // A document may hold any text here. Only this page itself can have made a blob's address.
    const isPicture = asset.data.startsWith('blob:') || isRasterData(asset.data);
    image = isPicture ? decode(asset) : null;
    images.set(asset, image);
  }
  if (!(image instanceof Promise)) return image;
  missed?.add(image);
  return null;
}

/**
 * Answers what some drawing asked for and had to leave out, since it is still being decoded. Each promise resolves when
 * its picture can be drawn, or never will be.
 */
export function imagesMissedBy(draw: () => void): Promise<void>[] {
  const outer = missed;
  const own = new Set<Promise<void>>();
  missed = own;
  try {
    draw();
  } finally {
    missed = outer;
  }
  return [...own];
}

/** A picture that can't be decoded stays missing; it is not tried again. */
async function decode(asset: Asset): Promise<void> {
  const image = new Image();
  image.src = asset.data;
  try {
    await image.decode();
  } catch {
    images.set(asset, null);
    return;
  }
  images.set(asset, image);
  imageLoadHook.emit('ready', asset);
}
