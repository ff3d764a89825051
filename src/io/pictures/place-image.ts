import { clamp } from '../../base/numbers';
import { samePicture } from '../../core/document/same-picture';
import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix } from '../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../core/geometry/types';
import { snapPlacing } from '../../editing/gestures/snap';
import type { CloudFile } from '../../files/pick-cloud-files';
import type { App } from '../../shell/app/app';
import type { PlaceOptions } from '../importers';
import {
  placeInsertionPoint,
  placeTargetLayer,
  readyTargetLayer,
  transactPlacing,
} from '../place/place-target';
import { imageNodeData } from './image-node';

/** Where a placed picture came from, so that it can be brought up to date. */
export interface ImageLink {
  /** A file of the user's cloud, which has a `path`, or an address of the web, the `url`. */
  source: 'cirrane' | 'url';
  path?: string;
  url?: string;
  name: string;
  /** Bytes. */
  size?: number;
  /** When it was last taken from the file or written to it, in milliseconds since 1970. */
  modified?: number;
}

declare module '../../core/document/node' {
  interface ImageNode {
    link?: ImageLink;
  }
}

/**
 * Places a picture with its middle on a point and answers the node's id. One that is larger than the artboard is made to
 * fit; none is enlarged.
 */
export async function placeImage(
  app: App,
  editor: Editor,
  file: CloudFile,
  options: PlaceOptions = {},
): Promise<string | null> {
  if (!placeTargetLayer(app, editor)) return null;
  const { name = '', select = true } = options;
  const { node, assetId, asset, pointsPerPixel, isFirst, ...pixels } = await imageNodeData(file, { name });
  const layerId = await readyTargetLayer(app, editor);
  if (!layerId) return null;
  options.signal?.throwIfAborted();
  const { doc } = editor;
  const perPixel = doc.root.units === 'px' ? 1 : pointsPerPixel;
  const { scale, x, y } = placeOf(
    { w: pixels.width * perPixel, h: pixels.height * perPixel },
    options.point ?? editor.view.center,
    editor.artboard(),
  );
  // A picture begins at a whole place where these attract.
  const at = snapPlacing(editor, { x: 0, y: 0, w: 0, h: 0 }, x, y);
  const place: Matrix = [scale * perPixel, 0, 0, scale * perPixel, at.x, at.y];
  node.transform = multiplyMatrix(place, node.transform);
  const link = linkTo(file, name);
  const known = samePicture(doc, asset);
  const shown = known ? { ...node, asset: known } : node;
  const placed = transactPlacing(editor, options, () => {
    if (!known) doc.assets.set(assetId, asset);
    const { parentId, index } = placeInsertionPoint(editor, layerId);
    const { id } = doc.insert(link ? { ...shown, link } : shown, parentId, index);
    if (select) editor.select([id]);
    return id;
  });
  if (isFirst) app.notify(`“${name || file.name}” has several pictures. The first was placed.`);
  return placed;
}

/** What was made as large as the artboard lies on it, wherever the window is. */
function placeOf(
  { w, h }: Pick<Rect, 'w' | 'h'>,
  middle: Point,
  artboard: Rect | null,
): Point & { scale: number } {
  const scale = artboard ? Math.min(1, artboard.w / w, artboard.h / h) : 1;
  const [x, y] = [middle.x - (w * scale) / 2, middle.y - (h * scale) / 2];
  if (!artboard || scale === 1) return { scale, x, y };
  return {
    scale,
    x: clamp(x, artboard.x, artboard.x + artboard.w - w * scale),
    y: clamp(y, artboard.y, artboard.y + artboard.h - h * scale),
  };
}

/** The link to a file in the cloud, which other files don't have. */
export function linkTo(
  { cirranePath: path, name, size, lastModified }: CloudFile,
  placed = '',
): ImageLink | undefined {
  if (!path) return;
  return { source: 'cirrane', path, name: name || placed, size, modified: lastModified || Date.now() };
}
