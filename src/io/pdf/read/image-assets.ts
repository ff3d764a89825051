import { compressPng, type PackedImage, packedPng } from '../../../base/encode-png';
import { bytesToDataUrl } from '../../../base/image-bytes';
import type { Asset } from '../../../core/document/node';
import { resampleNearest, unpackSamples } from '../../../engines/pdf/objects/image-masks';
import type { CollectedImage } from './draw-images';

/** Packs pictures as assets, and lets go of their pixels one after the other. */
export async function pdfImageAssets(images: CollectedImage[], assets: Map<string, Asset>): Promise<void> {
  for (let image = images.shift(); image; image = images.shift()) assets.set(image.id, await assetOf(image));
}

async function assetOf({ img, repeat = 1 }: CollectedImage): Promise<Asset> {
  if (img.kind === 'jpeg')
    return { mime: 'image/jpeg', data: bytesToDataUrl(img.bytes, 'image/jpeg'), name: '' };
  const { width, height } = img;
  const size = { width: width * repeat, height: height * repeat };
  const png =
    img.kind === 'packed'
      ? await packedPng(repeat > 1 ? repeated(img, size) : img)
      : await compressPng({ ...size, data: resampleNearest(img.data, img, size, 4) });
  return { mime: 'image/png', data: bytesToDataUrl(png, 'image/png'), name: '' };
}

function repeated(image: PackedImage, size: { width: number; height: number }): PackedImage {
  const { width, height, bits, data } = image;
  const samples = unpackSamples(data, width, height, 1, bits) as Uint8Array;
  return { ...image, ...size, bits: 8, data: resampleNearest(samples, image, size, 1) };
}
