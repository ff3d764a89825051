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

/** A picture as browsers show it, with its pixels if somebody has them. */
interface ShownPicture {
  mime: string;
  bytes: Uint8Array;
  bitmap?: ImageBitmap;
  isFirst?: boolean;
}

/** A picture file as a node with a point for each pixel. Fails with a sentence for the user. */
export async function imageNodeData(
  file: Blob,
  { name = '', drawnSoon = false } = {},
): Promise<ImageNodeData> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const shown = await forBrowsers(bytes, name || (file as Partial<File>).name || '');
  return pictureNode(shown ?? { mime: file.type || 'image/png', bytes }, name, drawnSoon);
}

/** The same for a picture that browsers show. */
export async function pictureNode(
  { mime, bytes, bitmap, isFirst }: ShownPicture,
  name: string,
  drawnSoon = false,
): Promise<ImageNodeData> {
  const size = imageSize(bytes);
  // A WebP file of one colour has no more than its header.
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

/** The bytes of a picture that browsers show, decoded if need be; null for those that nobody here knows. */
export async function forBrowsers(bytes: Uint8Array, name: string): Promise<ShownPicture | null> {
  const mime = sniffMime(bytes);
  if (mime) return { mime, bytes };
  return (await formatOf({ name }, bytes)?.decode?.(bytes)) ?? null;
}

/**
 * The size at which browsers show a picture: they turn photos upright, whatever the header says. It is decoded for that,
 * since a file that only begins like a picture would leave a hole in the artwork; what is large, or drawn soon, is kept for the canvas.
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
  // What is drawn soon goes into a file, which takes the photo itself.
  if (!soon) await reduceFirst(asset, bitmap);
  keepBitmap(asset, bitmap, { soon });
  return { width, height };
}
