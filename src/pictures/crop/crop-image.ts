import type { PixelSize } from '../../base/image-bytes';
import type { RasterImage } from '../../base/raster-image';
import { resizePixels } from '../../base/resize-pixels';
import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import type { ImageNode } from '../../core/document/node';
import { multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Rect } from '../../core/geometry/types';
import { transactionsEnded } from '../../editing/operations/results';
import { effectivePpi, imagePixelSize } from '../../raster/effective-resolution';
import { loadImagePixels, pixelsToDataUrl } from '../../raster/image-pixels';
import { addPicture } from '../add-picture';
import { clampCropRect, snapCropToPixels } from './crop-box';

export const CROP_FAILED = 'The image could not be cropped.';

/**
 * Crops an image to a box, given in the image's units. The remaining part keeps its position on the page.
 * Returns null if the image has changed meanwhile.
 */
export async function cropImage(
  doc: Document,
  id: string,
  rect: Rect,
  { ppi = null }: { ppi?: number | null } = {},
): Promise<ImageNode | null> {
  const image = doc.get(id);
  if (image?.type !== 'image') return null;
  const { mime: oldMime = '', name = '' } = doc.assets.get(image.asset) ?? {};
  const pixels = await loadImagePixels(doc, image.asset);
  const { local, pixels: part } = snapCropToPixels(image, pixels, clampCropRect(rect, image, 0));
  const whole = cropPixelBlock(pixels, part);
  const block = reducedTo(whole, ppi, effectivePpi(image, pixels));
  // Don't compress an unchanged photo again, which would reduce its quality.
  if (block === whole && part.w === pixels.width && part.h === pixels.height) return image;
  const mime = oldMime === 'image/jpeg' || oldMime === 'image/webp' ? oldMime : 'image/png';
  const asset = await addPicture(doc, { mime, data: await pixelsToDataUrl(block, mime), name });
  if (!asset) throw new UserError(CROP_FAILED);
  await transactionsEnded(doc);
  const now = doc.get(id);
  if (now?.type !== 'image' || now.asset !== image.asset || now.width !== image.width) return null;
  const transform = multiplyMatrix(now.transform, translateMatrix(local.x, local.y));
  doc.transact('Crop Image', () =>
    doc.update(id, {
      asset,
      width: local.w,
      height: local.h,
      transform,
      frame: undefined,
    } as Partial<ImageNode>),
  );
  return doc.get(id) as ImageNode;
}

export function cropPixelBlock({ data, width }: RasterImage, { x, y, w, h }: Rect): RasterImage {
  const block = new Uint8ClampedArray(w * h * 4);
  for (let row = 0; row < h; row++) {
    const start = 4 * ((y + row) * width + x);
    block.set(data.subarray(start, start + 4 * w), 4 * row * w);
  }
  return { width: w, height: h, data: block };
}

/**
 * Reduces the resolution of an image. Resampling only mixes four pixels, so strong reductions are done by
 * halving first, which includes every pixel.
 */
function reducedTo(block: RasterImage, ppi: number | null, current: number | null): RasterImage {
  if (!ppi || !current || ppi >= current - 0.5) return block;
  const size = (length: number) => Math.max(1, Math.round((length * ppi) / current));
  const [width, height] = [size(block.width), size(block.height)];
  let smaller = block;
  while (smaller.width > 2 * width && smaller.height > 2 * height)
    smaller = resizePixels(smaller, smaller.width >> 1, smaller.height >> 1);
  return resizePixels(smaller, width, height);
}

const RESOLUTIONS = [300, 150, 96, 72];

/** Returns the resolutions to which an image can be reduced while it is cropped. */
export async function cropResolutionOptions(
  doc: Document,
  image: ImageNode,
): Promise<{ value: string; label: string }[]> {
  const size: PixelSize | null = await imagePixelSize(doc, image.asset);
  const ppi = effectivePpi(image, size);
  return [
    { value: '', label: ppi ? `Keep (${Math.round(ppi)} ppi)` : 'Keep' },
    ...RESOLUTIONS.filter(each => ppi && each < ppi - 0.5).map(each => ({
      value: String(each),
      label: `${each} ppi`,
    })),
  ];
}
