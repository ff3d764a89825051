import { packedPng, rgbaToPng } from '../../../base/encode-png';
import { bytesToDataUrl } from '../../../base/image-bytes';
import type { Asset } from '../../../core/document/node';
import type { CollectedImage } from './draw-images';

/** Packs pictures as assets. Removes each from the list to free its pixels. */
export async function pdfImageAssets(images: CollectedImage[], assets: Map<string, Asset>): Promise<void> {
  for (let image = images.shift(); image; image = images.shift()) assets.set(image.id, await assetOf(image));
}

async function assetOf({ img }: CollectedImage): Promise<Asset> {
  if (img.kind === 'jpeg')
    return { mime: 'image/jpeg', data: bytesToDataUrl(img.bytes, 'image/jpeg'), name: '' };
  const png = img.kind === 'packed' ? await packedPng(img) : await rgbaToPng(img);
  return { mime: 'image/png', data: bytesToDataUrl(png, 'image/png'), name: '' };
}
