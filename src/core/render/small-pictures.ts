import { untilIdle } from '../../base/time-slices';
import { urlToBlob } from '../../base/url-to-blob';
import type { Asset } from '../document/node';
import type { DecodedImage } from './decoded-images';

/** The longest side of what is kept, in pixels. */
const SIDE = 1024;
/** Pictures that aren't much larger than that are drawn as quickly themselves. */
const LARGE = 2 * SIDE;

/** Null while one is being made, and for good where that fails. */
const kept = new WeakMap<Asset, ImageBitmap | null>();
let earlier: Promise<void> = Promise.resolve();

/**
 * A reduced picture for the screen, where a large photo would be unpacked anew for every zoom. Null where `side` device
 * pixels need more, and until it is there: the first request has it made while nothing else is to be done.
 */
export function smallPicture(
  asset: Asset | undefined,
  image: DecodedImage,
  side: number,
): ImageBitmap | null {
  if (!asset || side > SIDE || Math.max(image.width, image.height) < LARGE) return null;
  const small = kept.get(asset);
  if (small !== undefined) return small;
  kept.set(asset, null);
  earlier = earlier.then(async () => {
    await untilIdle(2000);
    const reduced = await reduce(asset, image).catch(() => null);
    if (reduced) kept.set(asset, reduced);
  });
  return null;
}

async function reduce(asset: Asset, image: DecodedImage): Promise<ImageBitmap> {
  const scale = SIDE / Math.max(image.width, image.height);
  const size = {
    resizeWidth: Math.max(1, Math.round(image.width * scale)),
    resizeHeight: Math.max(1, Math.round(image.height * scale)),
    resizeQuality: 'high',
  } as const;
  if (image instanceof ImageBitmap || !asset.data.startsWith('data:')) return createImageBitmap(image, size);
  // Files are unpacked beside the page, pictures of the page aren't.
  const whole = await createImageBitmap(await urlToBlob(asset.data));
  try {
    return await createImageBitmap(whole, size);
  } finally {
    whole.close();
  }
}
