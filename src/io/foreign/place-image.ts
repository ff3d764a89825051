import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import type { App } from '../../shell/app/app';
import type { PlaceOptions } from '../importers';
import { imageNodeData } from './image-node';
import { placeInsertionPoint, placeTargetLayer, readyTargetLayer, viewCenter } from './place-target';

/** Where a placed picture came from, so that it can be brought up to date. */
export interface ImageLink {
  source: 'cirrane';
  path: string;
  name: string;
  /** Bytes. */
  size: number;
  /** Milliseconds since 1970. */
  modified: number;
}

declare module '../../core/document/node' {
  interface ImageNode {
    link?: ImageLink;
  }
}

/** A file that was picked from the user's storage. */
export type StoredFile = File & { cirranePath?: string };

/**
 * Places a picture with its middle on a point and answers the node's id. One that is larger than the artboard is made to
 * fit; none is enlarged.
 */
export async function placeImage(
  app: App,
  editor: Editor,
  file: StoredFile,
  options: PlaceOptions = {},
): Promise<string | null> {
  if (!placeTargetLayer(app, editor)) return null;
  const { name = '', select = true } = options;
  const { node, assetId, asset, width, height } = await imageNodeData(file, { name });
  const layerId = await readyTargetLayer(app, editor);
  if (!layerId) return null;
  const { doc } = editor;
  const { x, y } = options.point ?? viewCenter(editor);
  const artboard = editor.artboard();
  const scale = artboard ? Math.min(1, artboard.w / width, artboard.h / height) : 1;
  const place: Matrix = [scale, 0, 0, scale, x - (width * scale) / 2, y - (height * scale) / 2];
  node.transform = multiplyMatrix(place, node.transform);
  const link = linkTo(file, name);
  return doc.transact('Place', () => {
    doc.assets.set(assetId, asset);
    const { parentId, index } = placeInsertionPoint(editor, layerId);
    const { id } = doc.insert(link ? { ...node, link } : node, parentId, index);
    if (select) editor.select([id]);
    return id;
  });
}

function linkTo(
  { cirranePath: path, name, size, lastModified }: StoredFile,
  placed: string,
): ImageLink | null {
  if (!path) return null;
  return { source: 'cirrane', path, name: name || placed, size, modified: lastModified || Date.now() };
}
