import { Emitter } from '../../base/emitter';
import { isRasterData } from '../../base/raster-data';
import { settleWithin } from '../../base/settle-within';
import { urlToBlob } from '../../base/url-to-blob';
import type { DocumentView } from '../document/document-view';
import type { Asset } from '../document/node';
import { reduceFirst } from './small-pictures';

/** Tells everyone who shows images that one more can be drawn. */
export const imageLoadHook = new Emitter<{ ready: Asset }>();

/** A picture that can be drawn: its pixels, or what the browser unpacks when it draws and may forget again. */
export type DecodedImage = HTMLImageElement | ImageBitmap;

/** A promise while the picture is being decoded, null when it can't be. */
const images = new WeakMap<Asset, DecodedImage | Promise<void> | null>();

/** Pictures of the web that are on their way; all others come for certain, however busy the machine is. */
const fromWeb = new WeakSet<Promise<void>>();

/** How long files wait for pictures of the web, in milliseconds. */
export const IMAGE_WAIT = 8000;

/** Bitmaps of large pictures that are kept; those of closed documents are gone. */
const bitmaps = new Set<WeakRef<ImageBitmap>>();

/** From so many pixels on the browser takes seconds to unpack a picture, during which the page stands still. */
const LARGE = 8_000_000;
/** From so many characters on its data takes as long, however few pixels it has. */
const LONG = 2_000_000;
/** The memory that all bitmaps together may take. */
const MOST_BYTES = 2 ** 30;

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
export function decodedImage(doc: DocumentView, assetId: string): DecodedImage | null {
  const asset = doc.assets.get(assetId);
  let image = asset ? images.get(asset) : null;
  if (asset && image === undefined) {
    // A document may hold any text here. Only this page itself can have made a blob's address.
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
 * Takes over the pixels of a picture that somebody has just decoded, so that it is never unpacked in the page. Those that
 * aren't worth their memory are given up, and the answer is false; `soon` says that they are about to be drawn.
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

/** Waits for missed pictures, for those of the web no longer than `patience`; answers whether all were in time. */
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
  if (asset.data.length > LONG && !isLinked(asset) && (await decodeBesidePage(asset))) {
    imageLoadHook.emit('ready', asset);
    return;
  }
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

/** Browsers unpack a file in the background where it becomes a bitmap. */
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
