import { blobToDataUrl, sniffMime } from '../../base/image-bytes';
import { isRasterData } from '../../base/raster-data';
import { UserError } from '../../base/user-error';
import { createImage } from '../../core/document/create-node';
import { newId } from '../../core/document/ids';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { ImageNodeData } from '../import-types';
import { rasterDecoders } from '../importers';

const UNREADABLE = 'This image could not be read.';

/** A picture file as a node with a point for each pixel. Fails with a sentence for the user. */
export async function imageNodeData(file: Blob, { name = '' } = {}): Promise<ImageNodeData> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const shown = await forBrowsers(bytes, name || (file as Partial<File>).name || '');
  const mime = shown?.mime ?? (file.type || 'image/png');
  const picture = new Blob([(shown?.bytes ?? bytes) as Uint8Array<ArrayBuffer>], { type: mime });
  const data = await blobToDataUrl(picture);
  if (!isRasterData(data)) throw new UserError(UNREADABLE);
  const { width, height } = await shownSize(picture);
  const assetId = newId('img');
  const node = createImage(assetId, width, height, [...IDENTITY_MATRIX], { name });
  return { node, assetId, asset: { mime, data, name }, width, height };
}

/** The bytes of a picture that browsers show, decoded if need be; null for those that nobody here knows. */
export async function forBrowsers(
  bytes: Uint8Array,
  name: string,
): Promise<{ mime: string; bytes: Uint8Array } | null> {
  const mime = sniffMime(bytes);
  if (mime) return { mime, bytes };
  for (const decode of rasterDecoders) {
    const decoded = await decode(bytes, name);
    if (decoded) return decoded;
  }
  return null;
}

/**
 * The size at which browsers show a picture: they turn photos upright, whatever the header says. It is decoded for that,
 * since a file that only begins like a picture would leave a hole in the artwork.
 */
async function shownSize(picture: Blob): Promise<{ width: number; height: number }> {
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  await image.decode().catch(() => {});
  URL.revokeObjectURL(image.src);
  const { naturalWidth: width, naturalHeight: height } = image;
  if (!width || !height) throw new UserError(UNREADABLE);
  return { width, height };
}
