import { blobToDataUrl, imageSize, sniffMime } from '../../base/image-bytes';
import { isRasterData } from '../../base/raster-data';
import { UserError } from '../../base/user-error';
import { createImage } from '../../core/document/create-node';
import { newId } from '../../core/document/ids';
import type { Asset } from '../../core/document/node';
import { keepBitmap } from '../../core/render/decoded-images';
import { reduceFirst } from '../../core/render/small-pictures';
import { LARGEST_GROWTH, refuseHollowFile } from '../../engines/pictures/hollow-files';
import { formatOf } from '../../files/file-formats';
import type { ImageNodeData } from '../import-types';
import { pointsPerPixel } from './stated-resolution';
import { uprightWebp } from './upright-webp';

const UNREADABLE = 'This image could not be read.';

/** An image in a format that browsers can show, with its decoded pixels if available. */
interface ShownPicture {
  mime: string;
  bytes: Uint8Array;
  bitmap?: ImageBitmap;
  isFirst?: boolean;
}

/** Creates a node from an image file, with one point per pixel. Errors have a message for the user. */
export async function imageNodeData(
  file: Blob,
  { name = '', drawnSoon = false } = {},
): Promise<ImageNodeData> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const shown = await forBrowsers(bytes, name || (file as Partial<File>).name || '');
  return pictureNode(shown ?? { mime: file.type || 'image/png', bytes }, name, drawnSoon);
}

/** Like `imageNodeData`, for an image that browsers can show. */
export async function pictureNode(
  { mime, bytes, bitmap, isFirst }: ShownPicture,
  name: string,
  drawnSoon = false,
): Promise<ImageNodeData> {
  const size = imageSize(bytes);
  // A single-color WebP file can be tiny, so it isn't checked.
  if (size && mime !== 'image/webp')
    refuseHollowFile((size.width * size.height) / 8, bytes.length, LARGEST_GROWTH.packed);
  const { bytes: upright, turn } = uprightWebp(bytes);
  const picture = new Blob([upright as Uint8Array<ArrayBuffer>], { type: mime });
  const asset: Asset = { mime, data: await blobToDataUrl(picture), name };
  if (!isRasterData(asset.data)) throw new UserError(UNREADABLE);
  const { width, height } = await shownSize(asset, picture, bitmap, drawnSoon);
  const assetId = newId('img');
  const node = createImage(assetId, width, height, turn(width, height), { name });
  const isLying = node.transform[0] === 0;
  const shown = isLying ? { width: height, height: width } : { width, height };
  return { node, assetId, asset, ...shown, isFirst, pointsPerPixel: pointsPerPixel(bytes) };
}

/** Returns an image in a format that browsers can show, converted if needed; null for unsupported files. */
export async function forBrowsers(bytes: Uint8Array, name: string): Promise<ShownPicture | null> {
  const mime = sniffMime(bytes);
  if (mime) return { mime, bytes };
  return (await formatOf({ name }, bytes)?.decode?.(bytes)) ?? null;
}

/**
 * Returns the size at which browsers show an image, which may be rotated compared to its header. Decodes the
 * image for that, since a damaged file must not leave a gap in the artwork. Large images, and those drawn
 * soon, are cached for the canvas.
 */
async function shownSize(
  asset: Asset,
  picture: Blob,
  given: ImageBitmap | undefined,
  soon: boolean,
): Promise<{ width: number; height: number }> {
  const bitmap = given ?? (await createImageBitmap(picture).catch(() => null));
  if (!bitmap) throw new UserError(UNREADABLE);
  const { width, height } = bitmap;
  // Images that are drawn soon are exported to a file at full resolution, so they aren't reduced.
  if (!soon) await reduceFirst(asset, bitmap);
  keepBitmap(asset, bitmap, { soon });
  return { width, height };
}
