/*
 * Wraps one picture in a new document with a single layer. The bytes first pass through
 * `forBrowsers`, which decodes them if browsers can't show them; null from there ends in an error
 * for the user.
 */
import { UserError } from '../../base/user-error';
import { stemOf } from '../../files/format/file-names';
import type { ImportedDocument } from '../../files/imported-document';
import { documentFromImport } from '../import-document';
import { forBrowsers, pictureNode } from './image-node';

/** Opens a picture file as a document of its size in pixels that holds nothing else. */
export async function openImage(bytes: Uint8Array, fileName: string): Promise<ImportedDocument> {
  // A name with an empty stem still gives the document a title.
  const name = stemOf(fileName) || 'Untitled';
  const shown = await forBrowsers(bytes, fileName);
  if (!shown) throw new UserError('This image format is not supported.');
  const { node, assetId, asset, width, height } = await pictureNode(shown, name);
  // The node's id must match in the layer and the map. An 800 by 600 picture gets an artboard of
  // 800 by 600 at the origin.
  return documentFromImport({
    layers: [{ name: 'Layer 1', ids: [node.id] }],
    nodes: new Map([[node.id, node]]),
    assets: new Map([[assetId, asset]]),
    artboard: { x: 0, y: 0, w: width, h: height },
    warnings: [],
    ...{ name, units: 'px' },
  });
}
