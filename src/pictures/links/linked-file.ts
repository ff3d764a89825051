import { urlToBlob } from '../../base/url-to-blob';
import { UserError } from '../../base/user-error';
import { createImage } from '../../core/document/create-node';
import { newId } from '../../core/document/ids';
import type { Asset } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { percentDecoded } from '../../engines/svg/parse-svg';
import { baseName, fileBaseName, joinPath, parentPath } from '../../files/format/file-names';
import { isNotFoundError } from '../../files/store/storage-errors';
import type { ImageNodeData } from '../../io/import-types';
import { imageNodeData } from '../../io/pictures/image-node';
import type { ImageLink } from '../../io/pictures/place-image';
import type { App } from '../../shell/app/app';

/** What is needed to read a linked file: the cloud, and the document whose folder relative paths refer to. */
export interface LinkSource {
  cirrane: App['cirrane'];
  /** The path of the document's own file. */
  beside?: string | null;
}

export const linkSourceOf = ({ cirrane }: App, { file }: Editor): LinkSource => ({
  cirrane,
  beside: file?.kind === 'cirrane' ? file.path : null,
});

const isAddress = (path: string): boolean => /^(?:https?|data|blob):/i.test(path);

/**
 * Loads a file from a path of the user's cloud or a web address. Addresses may come from untrusted data
 * tables, so the host downloads them, and only from the public web.
 */
export async function loadLinkedFile(source: LinkSource, path: string): Promise<Blob> {
  const { cirrane } = source;
  if (/^(?:data|blob):/i.test(path))
    return urlToBlob(path).catch(() => Promise.reject(new UserError(`Could not load ${shortened(path)}`)));
  if (isAddress(path)) {
    if (!/^https:/i.test(path) || !cirrane?.fetchPicture) throw new UserError(`Could not load ${path}`);
    return cirrane.fetchPicture(path);
  }
  if (!cirrane?.fs)
    throw new UserError(`Linked files from paths like ${path} can be loaded when Tessary runs with Cirrane.`);
  return atLinkedPath(source, path, place => cirrane.fs.read(place)).catch(error => {
    throw isNotFoundError(error) ? new UserError(`Could not load ${path}.`) : error;
  });
}

/**
 * Looks up a path in the cloud. Relative paths are first looked up in the document's folder. Tries both
 * Unicode normal forms, since tables and disks may encode letters such as ü differently.
 */
export async function atLinkedPath<T>(
  { beside }: LinkSource,
  path: string,
  look: (place: string) => Promise<T>,
): Promise<T> {
  // Some programs write paths as addresses, with "%C3%BC" for "ü".
  const places = [path, percentDecoded(path)].flatMap(each => {
    const place = each.replaceAll('\\', '/');
    const near = beside && !place.startsWith('/') ? joinPath(parentPath(beside), place) : place;
    return [near, place];
  });
  const forms = places.flatMap(each => [each, each.normalize('NFC'), each.normalize('NFD')]);
  let missing: unknown;
  for (const each of new Set(forms)) {
    try {
      return await look(each);
    } catch (error) {
      if (!isNotFoundError(error)) throw error;
      missing = error;
    }
  }
  throw missing;
}

/**
 * Loads an image from a path or address. If the host can't download it, keeps the address, from which the
 * browser may still show it. `drawnSoon` keeps the decoded image, so that drawing doesn't decode it again.
 */
export async function loadLinkedPicture(
  source: LinkSource,
  path: string,
  { drawnSoon = false } = {},
): Promise<ImageNodeData> {
  if (/^https:/i.test(path) && !source.cirrane?.fetchPicture) return pictureElsewhere(path);
  const file = await loadLinkedFile(source, path).catch(error => {
    throw new UserError((error as Partial<Error>)?.message || `Could not load ${path}.`);
  });
  return imageNodeData(file, { name: isAddress(path) ? nameOfAddress(path) : fileBaseName(path), drawnSoon });
}

/** Returns the link for an image that was just read from a path or address. */
export function linkToPath(path: string): ImageLink {
  if (isAddress(path)) return { source: 'url', url: path, name: nameOfAddress(path) };
  return { source: 'cirrane', path, name: baseName(path), modified: Date.now() };
}

/** Returns the path or address that an image was read from; empty for an embedded one. */
export const linkedPath = (link: ImageLink | undefined): string => link?.path || link?.url || '';

async function pictureElsewhere(address: string): Promise<ImageNodeData> {
  const picture = new Image();
  picture.crossOrigin = 'anonymous';
  picture.src = address;
  await picture.decode().catch(() => {
    throw new UserError(`Could not load ${address}.`);
  });
  const { naturalWidth: width, naturalHeight: height } = picture;
  const name = nameOfAddress(address);
  const asset: Asset = { data: address, external: true, name };
  const assetId = newId('img');
  const node = createImage(assetId, width, height, undefined, { name });
  return { node, assetId, asset, width, height, pointsPerPixel: 1 };
}

/** Returns the file name in an address; empty for data URLs. */
function nameOfAddress(address: string): string {
  if (!/^https?:/i.test(address)) return '';
  return percentDecoded(baseName(address.replace(/[?#].*$/s, '')));
}

const shortened = (path: string) => (path.length > 80 ? `${path.slice(0, 80)}…` : path);
