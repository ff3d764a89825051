import { Emitter } from '../../base/emitter';
import { isRasterData } from '../../base/raster-data';
import type { DocumentView } from '../document/document-view';
import type { Asset } from '../document/node';

/** Tells everyone who shows images that one more can be drawn. */
export const imageLoadHook = new Emitter<{ ready: Asset }>();

/** A promise while the picture is being decoded, null when it can't be. */
const images = new WeakMap<Asset, HTMLImageElement | Promise<void> | null>();

/** Pictures that some drawing asked for and had to leave out. */
export interface MissedImages {
  /** Those still being decoded. Each promise resolves when its picture can be drawn, or never will be. */
  loading: readonly Promise<void>[];
  /** Whether there are others, which can't be drawn at all. */
  broken: boolean;
}

/** What `imagesMissedBy` is collecting; null stands for a picture that can't be drawn. */
let missed: Set<Promise<void> | null> | undefined;

/** The picture of an image asset, or null until it is decoded; the first request starts that. */
export function decodedImage(doc: DocumentView, assetId: string): HTMLImageElement | null {
  const asset = doc.assets.get(assetId);
  let image = asset ? images.get(asset) : null;
  if (asset && image === undefined) {
    // A document may hold any text here. Only this page itself can have made a blob's address.
    const isPicture = asset.data.startsWith('blob:') || isRasterData(asset.data) || isLinked(asset);
    image = isPicture ? decode(asset) : null;
    images.set(asset, image);
  }
  if (image && !(image instanceof Promise)) return image;
  missed?.add(image ?? null);
  return null;
}

/** Draws, and answers which pictures are missing in it. */
export function imagesMissedBy(draw: () => void): MissedImages {
  const outer = missed;
  const own: typeof missed = new Set();
  missed = own;
  try {
    draw();
  } finally {
    missed = outer;
    // Whoever draws this as a part of something larger misses the same.
    for (const each of own) outer?.add(each);
  }
  return { loading: [...own].filter(image => image !== null), broken: own.has(null) };
}

/** To be called by whoever draws again what was made while pictures were missing. */
export function missImages({ loading, broken }: MissedImages): void {
  for (const image of loading) missed?.add(image);
  if (broken) missed?.add(null);
}

/** Whether an asset is a picture elsewhere on the web; drawings there can be programs. */
function isLinked({ external, data, mime }: Asset): boolean {
  return external === true && /^https?:/i.test(data) && mime !== 'image/svg+xml';
}

/** A picture that can't be decoded stays missing; it is not tried again. */
async function decode(asset: Asset): Promise<void> {
  const image = new Image();
  // Otherwise nobody could read the pixels of a canvas any more on which a linked picture was drawn.
  if (isLinked(asset)) image.crossOrigin = 'anonymous';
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
