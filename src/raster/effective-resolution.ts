import { dataUrlToBytes, imageSize, type PixelSize } from '../base/image-bytes';
import type { DocumentView } from '../core/document/document-view';
import type { Asset, ImageNode } from '../core/document/node';
import { matrixScaleFactor } from '../core/geometry/matrix';
import { naturalImageSize } from './image-pixels';

const sizes = new WeakMap<Asset, PixelSize | null>();

/** Reads the pixel size from the file of an embedded image. Returns null for linked and unknown images. */
export function embeddedPixelSize({ assets }: DocumentView, assetId: string): PixelSize | null {
  const asset = assets.get(assetId);
  if (!asset || asset.external) return null;
  let size = sizes.get(asset);
  if (size === undefined) {
    const file = dataUrlToBytes(asset.data);
    size = file && imageSize(file.bytes);
    sizes.set(asset, size);
  }
  return size;
}

/** Returns the pixel size of any image that can be decoded, or null. */
export async function imagePixelSize(doc: DocumentView, assetId: string): Promise<PixelSize | null> {
  return embeddedPixelSize(doc, assetId) ?? naturalImageSize(doc, assetId).catch(() => null);
}

/** Returns the resolution of a placed image in pixels per inch, or null if it is unknown. */
export function effectivePpi({ width, transform }: ImageNode, size: PixelSize | null): number | null {
  const pointsPerPixel = size ? (width / size.width) * matrixScaleFactor(transform) : 0;
  return pointsPerPixel > 0 ? 72 / pointsPerPixel : null;
}
