import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { ImageNode, NodePatch } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import { samePicture } from '../../core/document/same-picture';
import type { Editor } from '../../core/editor/editor';
import { transactionsEnded } from '../../editing/operations/results';
import { fileBaseName } from '../../files/format/file-names';
import { fromCloudLabel, hasCloudFiles, pickCirraneFiles } from '../../files/pick-cloud-files';
import { pickWithInput } from '../../files/pick-files';
import type { ImageNodeData } from '../../io/import-types';
import { imageNodeData } from '../../io/pictures/image-node';
import { type ImageLink, linkTo } from '../../io/pictures/place-image';
import type { App } from '../../shell/app/app';
import { linkSourceOf, loadLinkedFile } from './linked-file';
import { LINK_PLACEMENTS, type LinkPlacement, placedInstead } from './placement';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** How a replacement is fitted. */
    linkPlacement: LinkPlacement;
  }
}
declarePreferences({ linkPlacement: 'fit' });

/** Returns the preferred placement. Checks it, since preferences may be imported. */
export function chosenPlacement({ prefs }: Pick<App, 'prefs'>): LinkPlacement {
  const chosen = prefs.get('linkPlacement');
  return Object.hasOwn(LINK_PLACEMENTS, chosen) ? chosen : 'fit';
}

/** Replaces an image. Must run inside a transaction. Without a link, the new image is embedded. */
export function replacePicture(
  doc: Document,
  image: ImageNode,
  picture: ImageNodeData,
  { placement, link }: { placement: LinkPlacement; link?: ImageLink },
): void {
  const known = samePicture(doc, picture.asset);
  if (!known) doc.assets.set(picture.assetId, picture.asset);
  const asset = known ?? picture.assetId;
  doc.update(image.id, { asset, link, ...placedInstead(image, picture, placement) } as NodePatch);
}

interface RelinkOptions {
  link?: ImageLink;
  label?: string;
  /** The key of the undo step that several files share. */
  step?: string;
}

/**
 * Replaces images by a file, as one undo step. Throws without changing anything if the file contains no
 * image.
 */
async function relinkImageNodes(
  app: App,
  { doc }: Editor,
  ids: readonly string[],
  file: File,
  { link, label = 'Relink', step }: RelinkOptions = {},
): Promise<ImageNodeData> {
  const placement = chosenPlacement(app);
  const picture = await imageNodeData(file, { name: fileBaseName(file.name) });
  await transactionsEnded(doc);
  if (step) doc.continueStep(step);
  const replace = (): void => {
    for (const id of ids) {
      const image = doc.get(id);
      if (image?.type !== 'image') continue;
      replacePicture(doc, image, picture, { placement, link });
    }
  };
  doc.transact(label, replace, { coalesce: step });
  return picture;
}

interface Replacement {
  file: File;
  link?: ImageLink;
}

const EXTENSIONS = ['.png', '.jpg', '.jpeg', '.webp', '.gif'];
const IS_PICTURE = /^image\/(?:png|jpe?g|webp|gif)$/i;
const HAS_EXTENSION = /\.(?:png|jpe?g|webp|gif)$/i;

/** Lets the user choose an image from this device or the cloud; null if they cancel. */
async function pickReplacementImage(app: App): Promise<Replacement | null> {
  if (hasCloudFiles(app)) {
    const source = await app.dialogs.open({
      title: 'Relink',
      body: Object.assign(document.createElement('p'), { textContent: 'Choose the replacement image.' }),
      buttons: [
        { label: 'Cancel' },
        { label: 'From This Device...', value: 'device' },
        { label: fromCloudLabel(app), value: 'cloud', primary: true },
      ],
    });
    if (source === 'cloud') {
      const [file] = await pickCirraneFiles(app, EXTENSIONS, { multiple: false });
      return file ? { file, link: linkTo(file) } : null;
    }
    if (source !== 'device') return null;
  }
  const [file] = await pickWithInput([...EXTENSIONS, 'image/*'].join(), { multiple: false });
  if (!file) return null;
  if (!IS_PICTURE.test(file.type) && !HAS_EXTENSION.test(file.name))
    throw new UserError('Choose a PNG, JPEG, WebP or GIF image.');
  return { file };
}

export async function relinkImage(app: App, editor: Editor, ids: readonly string[]): Promise<boolean> {
  const replacement = await pickReplacementImage(app);
  if (!replacement) return false;
  const { file, link } = replacement;
  await relinkImageNodes(app, editor, ids, file, { link });
  app.notify(`Relinked to ${file.name}.`, { polite: true });
  return true;
}

/** Reads linked images from their files again, as one undo step, and returns their number. */
export async function updateLinks(app: App, editor: Editor, ids: readonly string[]): Promise<number> {
  const step = newId('step');
  const shown = new Map<string, ImageNode[]>();
  for (const id of ids) {
    const image = editor.doc.get(id);
    const path = image?.type === 'image' && image.link?.path;
    if (path) shown.set(path, [...(shown.get(path) ?? []), image]);
  }
  let count = 0;
  for (const [path, images] of shown) {
    if (!app.cirrane?.fs) throw new UserError('Linked files can be updated when Tessary runs with Cirrane.');
    const link = images[0].link!;
    const data = await loadLinkedFile(linkSourceOf(app, editor), path);
    const file = new File([data], link.name || 'image', { type: data.type });
    const now = { ...link, size: data.size, modified: Date.now() };
    const same = images.map(({ id }) => id);
    await relinkImageNodes(app, editor, same, file, { link: now, label: 'Update Link', step });
    count += images.length;
  }
  return count;
}
