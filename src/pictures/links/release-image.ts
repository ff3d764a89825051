import { dataUrlToBytes } from '../../base/image-bytes';
import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { ImageNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { transactionsEnded } from '../../editing/operations/results';
import { canSaveToCirrane, downloadBlob } from '../../files/deliver-files';
import { fileBaseName } from '../../files/format/file-names';
import { picked } from '../../files/picker-result';
import { imageInfo } from '../../io/pictures/image-info';
import type { App } from '../../shell/app/app';
import { embedLinkedImages } from '../embed-images';
import { hasLink, isElsewhere } from './image-links';

/** Functions that embed images, save them as files, and open them in other programs. */

const NOTICE = 6000;
const EXTENSIONS: Readonly<Record<string, string>> = { PNG: 'png', JPEG: 'jpg', WebP: 'webp', GIF: 'gif' };

/**
 * Removes the links of images, and downloads the data of those that only have an address. Returns their
 * number.
 */
export async function embedImages({ doc }: Editor, ids: readonly string[]): Promise<number> {
  const linked = ids.filter(id => {
    const image = doc.get(id);
    return image?.type === 'image' && (hasLink(image) || isElsewhere(doc, image));
  });
  const coalesce = newId('embed');
  await embedLinkedImages(doc, linked, coalesce);
  const forget = () => {
    for (const id of linked) if (hasLink(doc.get(id) as ImageNode)) doc.update(id, { link: undefined });
  };
  if (linked.length) doc.transact('Embed Image', forget, { coalesce });
  return linked.length;
}

/**
 * Saves embedded images as files, and links those that were saved in the cloud. Returns the number of linked
 * ones.
 */
export async function unembedImages(app: App, { doc }: Editor, ids: readonly string[]): Promise<number> {
  let count = 0;
  for (const id of ids) {
    const image = doc.get(id);
    if (image?.type !== 'image' || hasLink(image)) continue;
    const file = fileOf(doc, image);
    if (!file) continue;
    if (!canSaveToCirrane(app)) {
      await downloadBlob(file, file.name);
      const note = 'Images stay embedded in documents kept in this browser.';
      app.notify(`Saved ${file.name}. ${note}`, { timeout: NOTICE });
      continue;
    }
    const saved = await picked(app.cirrane!.ui!.showSaveFilePicker!(file, file.name));
    const path = saved?.path;
    if (!path) continue;
    const link = {
      ...({ source: 'cirrane', path, name: saved.name || file.name } as const),
      size: file.size,
      modified: Date.now(),
    };
    if (await linked(doc, image, () => doc.update(id, { link }))) count++;
  }
  return count;
}

/** Applies a change if the image still shows the asset that was saved. Returns whether it did. */
async function linked(doc: Document, { id, asset }: ImageNode, change: () => unknown): Promise<boolean> {
  await transactionsEnded(doc);
  const now = doc.get(id);
  if (now?.type !== 'image' || now.asset !== asset) return false;
  doc.transact('Unembed', change);
  return true;
}

/** Opens an image in an external editor on this device. Returns false if the object is no image. */
export async function editOriginal(app: App, editor: Editor, id: string): Promise<boolean> {
  const { doc } = editor;
  const image = doc.get(id);
  if (image?.type !== 'image') return false;
  const path = image.link?.path;
  if (path && app.cirrane?.launchApp) {
    const isOpen = await app.cirrane.launchApp('pixmere', { file: path }).then(
      () => true,
      () => false,
    );
    if (isOpen) {
      app.notify('Edit and save the image, then choose Update Link.');
      return true;
    }
  }
  const file = fileOf(doc, image);
  if (!file) throw new UserError('This image has no data to edit.');
  await downloadBlob(file, file.name);
  app.notify(`Saved ${file.name}. Edit it, then use Relink to bring it back.`, { timeout: NOTICE });
  return true;
}

/** Returns an image as a file with its name; null if the document doesn't have its data. */
function fileOf(doc: DocumentView, image: ImageNode): File | null {
  const asset = doc.assets.get(image.asset);
  const content = asset && !asset.external ? dataUrlToBytes(asset.data) : null;
  if (!content) return null;
  const { name, format } = imageInfo(doc, image);
  const fileName = `${fileBaseName(name) || 'Image'}.${EXTENSIONS[format] ?? 'png'}`;
  return new File([content.bytes], fileName, { type: content.mime });
}
