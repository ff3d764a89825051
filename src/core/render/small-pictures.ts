import { untilIdle } from '../../base/time-slices';
import { urlToBlob } from '../../base/url-to-blob';
import type { Asset } from '../document/node';

type DecodedImage = HTMLImageElement | ImageBitmap;

/** The longest side of reduced pictures, in pixels. */
export const SMALL_SIDE = 1024;
/** Images that are smaller than this are fast enough to draw directly. */
const LARGE = 2 * SMALL_SIDE;

/** Reduced copies by asset. Null while one is being created, or if that has failed. */
const kept = new WeakMap<Asset, ImageBitmap | null>();
let earlier: Promise<void> = Promise.resolve();

/**
 * Returns the reduced copy of a large photo, or null if there is none. Without it, the photo would be decoded
 * again at each zoom.
 */
export const smallPicture = (asset: Asset): ImageBitmap | null => kept.get(asset) ?? null;

/** Creates the reduced copy of a large photo in idle time. */
export function reduceWhenIdle(asset: Asset, image: DecodedImage): void {
  if (!isLarge(image) || kept.has(asset)) return;
  kept.set(asset, null);
  earlier = earlier.then(async () => {
    await untilIdle(2000);
    const small = await reduce(asset, image).catch(() => null);
    if (small) kept.set(asset, small);
  });
}

/**
 * Reduces a large photo that was just decoded, before it is shown for the first time. Drawing it once would
 * take several times as long.
 */
export async function reduceFirst(asset: Asset, bitmap: ImageBitmap): Promise<void> {
  if (isLarge(bitmap) && !kept.has(asset)) kept.set(asset, await reduced(bitmap).catch(() => null));
}

const isLarge = ({ width, height }: DecodedImage) => Math.max(width, height) >= LARGE;

async function reduce(asset: Asset, image: DecodedImage): Promise<ImageBitmap> {
  if (image instanceof ImageBitmap || !asset.data.startsWith('data:')) return reduced(image);
  // Files are decoded in the background, image elements aren't.
  const whole = await createImageBitmap(await urlToBlob(asset.data));
  try {
    return await reduced(whole);
  } finally {
    whole.close();
  }
}

function reduced(image: DecodedImage): Promise<ImageBitmap> {
  const scale = SMALL_SIDE / Math.max(image.width, image.height);
  return createImageBitmap(image, {
    resizeWidth: Math.max(1, Math.round(image.width * scale)),
    resizeHeight: Math.max(1, Math.round(image.height * scale)),
    resizeQuality: 'high',
  });
}
