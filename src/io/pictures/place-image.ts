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

/** The source of a placed image, from which it can be updated. */
export interface ImageLink {
  /** `cirrane` is a file of the user's cloud with a `path`; `url` is a web address. */
  source: 'cirrane' | 'url';
  path?: string;
  url?: string;
  name: string;
  /** In bytes. */
  size?: number;
  /** When the image was last read from or written to the file, in milliseconds since 1970. */
  modified?: number;
}

declare module '../../core/document/node' {
  interface ImageNode {
    link?: ImageLink;
  }
}

/**
 * Places an image with its center on a point and returns the node's id. Images larger than the artboard are
 * scaled down to fit; small ones aren't enlarged.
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
  // Snaps the top left corner to whole coordinates if snapping is on.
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

/**
 * Returns the position and scale of a placed image. One that was scaled down to the artboard is placed on it,
 * wherever the view is.
 */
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

/** Returns the link to a cloud file; undefined for other files. */
export function linkTo(
  { cirranePath: path, name, size, lastModified }: CloudFile,
  placed = '',
): ImageLink | undefined {
  if (!path) return;
  return { source: 'cirrane', path, name: name || placed, size, modified: lastModified || Date.now() };
}
