import { Emitter } from '../../base/emitter';
import { isRasterData } from '../../base/raster-data';
import { settleWithin } from '../../base/settle-within';
import { urlToBlob } from '../../base/url-to-blob';
import type { DocumentView } from '../document/document-view';
import type { Asset } from '../document/node';
import { reduceFirst } from './small-pictures';

/** Reports each image that has become ready to draw. */
export const imageLoadHook = new Emitter<{ ready: Asset }>();

/**
 * An image that can be drawn. Browsers may decode an `HTMLImageElement` only when drawing it, and discard the
 * pixels again.
 */
export type DecodedImage = HTMLImageElement | ImageBitmap;

/** Decoded images by asset: a promise while decoding, null if that failed. */
const images = new WeakMap<Asset, DecodedImage | Promise<void> | null>();

/** Images that are being loaded from the web. All others are sure to arrive, however busy the machine is. */
const fromWeb = new WeakSet<Promise<void>>();

/** Milliseconds that exports wait for images from the web. */
export const IMAGE_WAIT = 8000;

/** Cached bitmaps of large images. */
const bitmaps = new Set<WeakRef<ImageBitmap>>();

/** Number of pixels from which the browser takes seconds to decode an image and blocks the page. */
const LARGE = 8_000_000;
/** Number of characters from which decoding takes as long, regardless of the pixels. */
const LONG = 2_000_000;
/** Maximum memory for all cached bitmaps. */
const MOST_BYTES = 2 ** 30;

/** Images that a drawing needed but had to leave out. */
export interface MissedImages {
  /** Images still being decoded. Each promise resolves when its image can be drawn or has failed. */
  loading: readonly Promise<void>[];
  /** Whether there are others that can't be drawn at all. */
  broken: boolean;
}

/** The images that `imagesMissedBy` is collecting; null stands for one that can't be drawn. */
let missed: Set<Promise<void> | null> | undefined;

/** Returns a decoded image, or null until it is ready. The first call starts decoding. */
export function decodedImage(doc: DocumentView, assetId: string): DecodedImage | null {
  const asset = doc.assets.get(assetId);
  let image = asset ? images.get(asset) : null;
  if (asset && image === undefined) {
    // A document can contain any text here. Blob URLs can only come from this page.
    const isPicture = asset.data.startsWith('blob:') || isRasterData(asset.data) || isLinked(asset);
    image = isPicture ? decode(asset) : null;
    if (image && isLinked(asset)) fromWeb.add(image);
    images.set(asset, image);
  }
  if (image && !(image instanceof Promise)) return image;
  missed?.add(image ?? null);
  return null;
}

/**
 * Caches the pixels of an image that was just decoded, so that the page never has to decode it again. Returns
 * false and closes the bitmap if it isn't worth its memory. `soon` means that it is about to be drawn.
 */
export function keepBitmap(asset: Asset, bitmap: ImageBitmap, { soon = false } = {}): boolean {
  let bytes = 0;
  for (const kept of bitmaps) {
    const { width, height } = kept.deref() ?? { width: 0, height: 0 };
    bytes += 4 * width * height;
    if (!width) bitmaps.delete(kept);
  }
  const pixels = bitmap.width * bitmap.height;
  const isWorthIt = soon || pixels >= LARGE || asset.data.length > LONG;
  if (!isWorthIt || bytes + 4 * pixels > MOST_BYTES) {
    bitmap.close();
    return false;
  }
  bitmaps.add(new WeakRef(bitmap));
  images.set(asset, bitmap);
  return true;
}

/** Runs `draw` and returns the images that were missing in it. */
export function imagesMissedBy(draw: () => void): MissedImages {
  const outer = missed;
  const own: typeof missed = new Set();
  missed = own;
  try {
    draw();
  } finally {
    missed = outer;
    // An enclosing call misses the same images.
    for (const each of own) outer?.add(each);
  }
  return { loading: [...own].filter(image => image !== null), broken: own.has(null) };
}

/**
 * Waits for missing images, but at most `patience` milliseconds for those from the web. Returns whether all
 * arrived in time.
 */
export async function imagesArrived(
  { loading }: Pick<MissedImages, 'loading'>,
  patience = IMAGE_WAIT,
): Promise<boolean> {
  const inTime = settleWithin(
    loading.filter(image => fromWeb.has(image)),
    patience,
  );
  await Promise.all(loading.filter(image => !fromWeb.has(image)));
  return inTime;
}

/** Must be called when drawing a cached picture that was made while images were missing. */
export function missImages({ loading, broken }: MissedImages): void {
  for (const image of loading) missed?.add(image);
  if (broken) missed?.add(null);
}

/** Whether an asset is an image on the web. Excludes SVG, which can contain scripts. */
function isLinked({ external, data, mime }: Asset): boolean {
  return external === true && /^https?:/i.test(data) && mime !== 'image/svg+xml';
}

/** Decodes an image. If that fails, it stays missing and isn't tried again. */
async function decode(asset: Asset): Promise<void> {
  if (asset.data.length > LONG && !isLinked(asset) && (await decodeBesidePage(asset))) {
    imageLoadHook.emit('ready', asset);
    return;
  }
  const image = new Image();
  // Without this, a canvas with a linked image on it could no longer be read.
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

/** Decodes an image in the background, which browsers do for bitmaps. */
async function decodeBesidePage(asset: Asset): Promise<boolean> {
  try {
    const file = await urlToBlob(asset.data);
    const bitmap = await createImageBitmap(file);
    await reduceFirst(asset, bitmap);
    return keepBitmap(asset, bitmap);
  } catch {
    return false;
  }
}
