import { UserError } from '../../base/user-error';
import { multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { fileBaseName } from '../../files/format/file-names';
import type { ImportedDocument } from '../../files/imported-document';
import { documentFromImport } from '../import-document';
import { forBrowsers, pictureNode } from './image-node';

/**
 * Opens an image file as a document of the same size. The document's unit is pixels, or `unit` if the image
 * has a print resolution.
 */
export async function openImageFile(
  bytes: Uint8Array,
  fileName: string,
  unit = 'pt',
): Promise<ImportedDocument> {
  const name = fileBaseName(fileName) || 'Untitled';
  const shown = await forBrowsers(bytes, fileName);
  if (!shown) throw new UserError('This image format is not supported.');
  const { node, assetId, asset, width, height, pointsPerPixel, isFirst } = await pictureNode(shown, name);
  const units = pointsPerPixel === 1 ? 'px' : unit === 'px' ? 'pt' : unit;
  const scale: Matrix = [pointsPerPixel, 0, 0, pointsPerPixel, 0, 0];
  node.transform = multiplyMatrix(scale, node.transform);
  return documentFromImport({
    layers: [{ name: 'Layer 1', ids: [node.id] }],
    nodes: new Map([[node.id, node]]),
    assets: new Map([[assetId, asset]]),
    artboard: { x: 0, y: 0, w: width * pointsPerPixel, h: height * pointsPerPixel },
    warnings: isFirst ? ['The file has several pictures. The first was opened.'] : [],
    name,
    units,
  });
}
