import { blobToDataUrl } from '../../base/image-bytes';
import { idsBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { clipsItsGroup } from '../../core/document/clipping-path';
import { createImage } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import { moveAboveLayer, partingLayers } from '../../core/document/layer-look';
import type { ImageNode, Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { artworkSettled } from '../../core/live/settled-artwork';
import { inkBounds } from '../../core/render/ink-bounds';
import { type BuiltItem, replaceNodes } from '../../editing/operations/results';
import type { ColorModel } from '../../engines/filters/color-model';
import { preloadImages } from '../../raster/preload-images';
import { encodeCanvas } from '../../raster/raster-export';
import { renderRegion } from '../../raster/render-region';

/** Options for images that replace artwork. */
export interface ArtworkPictureOptions {
  ppi: number;
  background: 'transparent' | 'white';
  antialias: boolean;
  colorModel?: ColorModel;
}

export interface ArtworkPicture {
  /** A PNG file as a data URL. */
  data: string;
  width: number;
  height: number;
}

/** Waits for all images, fonts and generated artwork of nodes. Their bounds are only final afterwards. */
export async function artworkComplete(doc: DocumentView, ids: readonly string[]): Promise<void> {
  const bounds = idsBounds(doc, ids, true);
  await preloadImages(doc, bounds ? { areas: [bounds] } : {});
  await artworkSettled(doc, ids);
}

/** Renders nodes within a rectangle as exported. Throws if any part can't be drawn. */
export async function renderArtwork(
  doc: DocumentView,
  ids: readonly string[],
  rect: Rect,
  { ppi, background, antialias, colorModel }: ArtworkPictureOptions,
): Promise<ArtworkPicture> {
  const isWhite = background === 'white';
  // Without antialiasing, the background is added afterwards, since edges drawn on a background are always
  // smooth.
  const paintedFirst = isWhite && antialias;
  const canvas = await renderRegion(doc, rect, {
    ids,
    antialias,
    colorModel,
    complete: true,
    scale: ppi / 72,
    background: paintedFirst ? '#ffffff' : null,
  });
  const { width, height } = canvas;
  if (isWhite && !paintedFirst) {
    const context = canvas.getContext('2d')!;
    context.globalCompositeOperation = 'destination-over';
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, width, height);
  }
  const file = await encodeCanvas(canvas, 'image/png');
  // Frees the bitmap's memory immediately.
  canvas.width = canvas.height = 0;
  return { data: await blobToDataUrl(file), width, height };
}

/**
 * Returns the bounds of everything that nodes show, or null if they show nothing. Only final after
 * `artworkComplete`.
 */
export function shownBounds(doc: DocumentView, ids: readonly string[], ppi = 72): Rect | null {
  const nodes = ids.flatMap(id => doc.get(id) ?? []);
  // Miter joins and letters can extend beyond the estimated bounds.
  const shown = unionRect(idsBounds(doc, ids, true), inkBounds(doc, nodes, ppi / 72));
  return shown?.w && shown.h ? shown : null;
}

/**
 * Stores an image in the document and returns a node that shows it at its original position. Must run inside
 * a transaction.
 */
export function createPicture(
  doc: Document,
  { data, width, height }: ArtworkPicture,
  rect: Rect,
  name: string,
): ImageNode {
  const asset = newId('img');
  doc.assets.set(asset, { data, mime: 'image/png', name });
  return createImage(asset, width, height, [rect.w / width, 0, 0, rect.h / height, rect.x, rect.y]);
}

/** Replaces nodes with new artwork and returns its id. Must run inside a transaction. */
export function replaceArtwork(doc: Document, nodes: readonly Node[], item: BuiltItem): string {
  const parting = partingLayers(
    doc,
    nodes.map(node => node.id),
  );
  const [id] = replaceNodes(doc, nodes, [item]);
  // If a clipping path was replaced, its group no longer clips, since only paths can clip.
  if (clipsItsGroup(doc, id)) doc.update(doc.parentOf(id)!.id, { clip: false });
  const layer = doc.ancestors(id).findLast(above => parting.includes(above.id));
  if (layer) moveAboveLayer(doc, id, layer);
  return id;
}
