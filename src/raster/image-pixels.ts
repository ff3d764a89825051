import { blobToDataUrl, type PixelSize } from '../base/image-bytes';
import type { RasterImage } from '../base/raster-image';
import { UserError } from '../base/user-error';
import type { DocumentView } from '../core/document/document-view';
import type { Asset } from '../core/document/node';
import { type DecodedImage, decodedImage, imagesMissedBy } from '../core/render/decoded-images';

/** The pixels of an image asset. Shared between callers and must not be changed. */
export interface ImagePixels extends RasterImage {
  naturalWidth: number;
  naturalHeight: number;
}

const MOST_KEPT = 6;
const MOST_BYTES = 256 * 2 ** 20;

/** The most recently used pixels, newest last. */
const kept: { asset: Asset; pixels: ImagePixels }[] = [];

/**
 * Returns the pixels of an image asset, scaled to `size` if given. Throws an error with a message for the
 * user.
 */
export async function loadImagePixels(
  doc: DocumentView,
  assetId: string,
  size?: PixelSize | null,
): Promise<ImagePixels> {
  const { asset, image, natural } = await readyImage(doc, assetId);
  const { width, height } = size ?? natural;
  const at = kept.findIndex(
    ({ asset: known, pixels }) => known === asset && pixels.width === width && pixels.height === height,
  );
  if (at >= 0) {
    const [found] = kept.splice(at, 1);
    kept.push(found);
    return found.pixels;
  }
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  const { data } = context.getImageData(0, 0, width, height);
  const pixels = { width, height, data, naturalWidth: natural.width, naturalHeight: natural.height };
  kept.push({ asset, pixels });
  const bytes = () => kept.reduce((sum, each) => sum + each.pixels.data.length, 0);
  while (kept.length > MOST_KEPT || (kept.length && bytes() > MOST_BYTES)) kept.shift();
  return pixels;
}

/** Returns the displayed size of an image asset without reading its pixels. */
export async function naturalImageSize(doc: DocumentView, assetId: string): Promise<PixelSize> {
  return (await readyImage(doc, assetId)).natural;
}

async function readyImage(
  doc: DocumentView,
  assetId: string,
): Promise<{ asset: Asset; image: DecodedImage; natural: PixelSize }> {
  const asset = doc.assets.get(assetId);
  if (!asset) throw new UserError('The image data is missing.');
  await Promise.all(imagesMissedBy(() => decodedImage(doc, assetId)).loading);
  const image = decodedImage(doc, assetId);
  if (!image)
    throw new UserError(
      asset.external
        ? 'The linked image could not be loaded. Embed it and try again.'
        : 'The image could not be decoded.',
    );
  const natural =
    'naturalWidth' in image && image.naturalWidth
      ? { width: image.naturalWidth, height: image.naturalHeight }
      : { width: image.width, height: image.height };
  return { asset, image, natural };
}

/** Encodes pixels as a data URL. Uses PNG unless JPEG or WebP is requested. */
export async function pixelsToDataUrl(
  { width, height, data }: RasterImage,
  mime = 'image/png',
): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  canvas.getContext('2d')!.putImageData(new ImageData(data, width, height), 0, 0);
  const type = mime === 'image/jpeg' || mime === 'image/webp' ? mime : 'image/png';
  return blobToDataUrl(await canvas.convertToBlob({ type, quality: 0.92 }));
}
