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
import type { ColorModel } from '../../engines/filters/color-model';
import { type BuiltItem, replaceNodes } from '../../engines/geometry/results';
import { preloadImages } from '../../raster/preload-images';
import { encodeCanvas } from '../../raster/raster-export';
import { renderRegion } from '../../raster/render-region';

/** How a picture of artwork is made that is to stand in its place. */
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

/** Resolves when all pictures, fonts and generated artwork of nodes are there: only then they can be measured for good. */
export async function artworkComplete(doc: DocumentView, ids: readonly string[]): Promise<void> {
  const bounds = idsBounds(doc, ids, true);
  await preloadImages(doc, bounds ? { areas: [bounds] } : {});
  await artworkSettled(doc, ids);
}

/** Draws nodes within a rectangle as files show them. Fails when any part of them can't be drawn. */
export async function renderArtwork(
  doc: DocumentView,
  ids: readonly string[],
  rect: Rect,
  { ppi, background, antialias, colorModel }: ArtworkPictureOptions,
): Promise<ArtworkPicture> {
  const isWhite = background === 'white';
  // On a background edges are always smooth: where they must not be, it is laid beneath afterwards.
  const paintedFirst = isWhite && antialias;
  const canvas = await renderRegion(doc, rect, {
    ...{ ids, antialias, colorModel, complete: true },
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
  // The memory of a large picture is free at once.
  canvas.width = canvas.height = 0;
  return { data: await blobToDataUrl(file), width, height };
}

/** The box around all that nodes show; null for nothing. Only after `artworkComplete` it is final. */
export function shownBounds(doc: DocumentView, ids: readonly string[], ppi = 72): Rect | null {
  const nodes = ids.flatMap(id => doc.get(id) ?? []);
  // Long corners, letters and the like may reach beyond the bounds.
  const shown = unionRect(idsBounds(doc, ids, true), inkBounds(doc, nodes, ppi / 72));
  return shown?.w && shown.h ? shown : null;
}

/** Puts a picture into the document, inside a transaction, and answers the image that shows it where it was taken. */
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

/** Puts what was made of nodes in their place, inside a transaction, and answers its id. */
export function replaceArtwork(doc: Document, nodes: readonly Node[], item: BuiltItem): string {
  const parting = partingLayers(
    doc,
    nodes.map(node => node.id),
  );
  const [id] = replaceNodes(doc, nodes, [item]);
  // Where a clipping path was, there is none any more: only paths can clip.
  if (clipsItsGroup(doc, id)) doc.update(doc.parentOf(id)!.id, { clip: false });
  const layer = doc.ancestors(id).findLast(above => parting.includes(above.id));
  if (layer) moveAboveLayer(doc, id, layer);
  return id;
}
