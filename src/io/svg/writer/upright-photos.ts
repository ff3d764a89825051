import { getOrMake } from '../../../base/get-or-make';
import { bytesToDataUrl, dataUrlToBytes, jpegInfo } from '../../../base/image-bytes';
import type { Asset, ImageNode } from '../../../core/document/node';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix } from '../../../core/geometry/types';

/** An image without its EXIF orientation, which is returned separately. */
interface StoredPhoto {
  data: string;
  /** From 1 to 8, as in EXIF; 1 is upright. */
  orientation: number;
}

const known = new WeakMap<Asset, StoredPhoto>();

/**
 * Writes a photo's rotation as a transform instead of relying on its EXIF orientation, which most SVG readers
 * ignore.
 */
export function uprightPhoto(
  node: ImageNode,
  asset: Asset,
): Pick<ImageNode, 'width' | 'height' | 'transform'> & { data: string } {
  const photo = getOrMake(known, asset, () => storedPhoto(asset.data));
  const { data, orientation } = photo;
  const { width: w, height: h, transform } = node;
  if (orientation === 1) return { data, width: w, height: h, transform };
  const turns: Matrix[] = [
    [-1, 0, 0, 1, w, 0],
    [-1, 0, 0, -1, w, h],
    [1, 0, 0, -1, 0, h],
    [0, 1, 1, 0, 0, 0],
    [0, 1, -1, 0, w, 0],
    [0, -1, -1, 0, w, h],
    [0, -1, 1, 0, 0, h],
  ];
  const [width, height] = orientation > 4 ? [h, w] : [w, h];
  return { data, width, height, transform: multiplyMatrix(transform, turns[orientation - 2]) };
}

function storedPhoto(data: string): StoredPhoto {
  const bytes = /^data:image\/jpe?g[;,]/i.test(data) ? dataUrlToBytes(data)?.bytes : undefined;
  const info = bytes && jpegInfo(bytes);
  if (!info || info.orientation === 1) return { data, orientation: 1 };
  bytes[info.orientationAt] = 1;
  return { data: bytesToDataUrl(bytes, 'image/jpeg'), orientation: info.orientation };
}
