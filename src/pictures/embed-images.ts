import { blobToDataUrl, sniffMime } from '../base/image-bytes';
import { UserError } from '../base/user-error';
import type { Document } from '../core/document/document';
import type { Asset, ImageNode } from '../core/document/node';
import { transactionsEnded } from '../editing/operations/results';
import { selectedImages } from '../live/trace/trace-object';
import { loadImagePixels, pixelsToDataUrl } from '../raster/image-pixels';
import type { App } from '../shell/app/app';
import { addPicture } from './add-picture';

const FAILED = 'The image could not be embedded.';

/** Embeds the selected images that the document only has as web addresses. */
export async function embedSelectedImages(app: App): Promise<void> {
  const { editor } = app;
  if (!editor) return;
  try {
    const ids = selectedImages(editor).map(({ id }) => id);
    const count = await embedLinkedImages(editor.doc, ids);
    if (count)
      app.notify(count === 1 ? 'The image is now embedded.' : `${count} images are now embedded.`, {
        polite: true,
      });
  } catch (error) {
    app.notify((error as Error).message || FAILED, { error: true });
  }
}

/**
 * Embeds linked images and returns their number. If one can't be downloaded, none is changed. Calls with the
 * same `coalesce` key form one undo step.
 */
export async function embedLinkedImages(
  doc: Document,
  ids: readonly string[],
  coalesce?: string,
): Promise<number> {
  const images = ids.flatMap(id => {
    const node = doc.get(id);
    return node?.type === 'image' && doc.assets.get(node.asset)?.external ? node : [];
  });
  const embedded = new Map<string, string>();
  for (const { asset } of images) if (!embedded.has(asset)) embedded.set(asset, await embed(doc, asset));
  if (!embedded.size) return 0;
  await transactionsEnded(doc);
  const unchanged = images.filter(({ id, asset }) => (doc.get(id) as ImageNode | undefined)?.asset === asset);
  const change = () => {
    for (const { id, asset } of unchanged)
      doc.update(id, { asset: embedded.get(asset) } as Partial<ImageNode>);
  };
  doc.transact('Embed Image', change, { coalesce });
  return unchanged.length;
}

/**
 * Adds the data of a linked image to the document and returns its asset id. Checks that it can be decoded,
 * since a server may return an error page instead of the image.
 */
async function embed(doc: Document, id: string): Promise<string> {
  const { data: address, mime = 'image/png', name = '' } = doc.assets.get(id)!;
  const file = await download(address);
  const asset: Asset = file
    ? {
        mime: file.type || mime,
        data: await blobToDataUrl(file.type ? file : new Blob([file], { type: mime })),
        name,
      }
    : { mime, data: await pixelsToDataUrl(await loadImagePixels(doc, id), mime), name };
  const added = await addPicture(doc, asset);
  if (!added) throw new UserError(FAILED);
  return added;
}

/** Returns null if the server lets pages show its images but not download them. */
async function download(address: string): Promise<Blob | null> {
  const response = await fetch(address).catch(() => null);
  if (!response) return null;
  if (!response.ok) throw new UserError(`The linked image could not be downloaded (${response.status}).`);
  const bytes = await response.arrayBuffer();
  const told = response.headers.get('content-type')?.split(';')[0] ?? '';
  const type = sniffMime(new Uint8Array(bytes)) ?? told;
  return new Blob([bytes], { type });
}
