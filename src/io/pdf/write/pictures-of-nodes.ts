import { sharedBounds } from '../../../core/bounds/node-bounds';
import { inflateRect, intersectRect } from '../../../core/bounds/rects';
import type { DocumentView } from '../../../core/document/document-view';
import type { Node } from '../../../core/document/node';
import type { Rect } from '../../../core/geometry/types';
import { imagesArrived, imagesMissedBy } from '../../../core/render/decoded-images';
import { drawNode } from '../../../core/render/draw-node';
import { inkBounds } from '../../../core/render/ink-bounds';
import { newLayer, type OffscreenLayer } from '../../../core/render/offscreen-layers';
import type { PaintContext } from './paint-context';
import type { PdfFilePainter } from './pdf-file-painter';

const USUAL_PPI = 300;
const LONGEST_SIDE = 6000;

/** A picture of a part of the document, whose corners are on whole pixels. */
export interface Picture extends OffscreenLayer {
  rect: Rect;
}

/** The resolution for measuring where text is visible, in pixels per point. */
const MEASURED = 4;

/**
 * Returns the part of the page on which a node is visible. The bounds of texts leave room for any letter. A
 * picture that large would overlap other objects, which it covers with white in files for old devices.
 */
export function seenArea(doc: DocumentView, { cull }: Pick<PaintContext, 'cull'>, node: Node): Rect | null {
  const ink = node.type === 'text' ? inkBounds(doc, [node], MEASURED) : null;
  const bounds = ink ? inflateRect(ink, 1 / MEASURED) : sharedBounds(doc, node, 'painted');
  return bounds && intersectRect(bounds, cull);
}

/** Writes a picture of a node instead of the node itself. */
export async function showPicture(
  painter: PdfFilePainter,
  context: PaintContext,
  node: Node,
  ppi?: number,
): Promise<void> {
  const area = seenArea(painter.doc, context, node);
  if (!area) return;
  // Apply the blend mode only on the page, where there is something to blend with.
  const { blendMode = 'normal' } = node;
  const alone = { ...node, blendMode: 'normal' } as Node;
  const picture = await pictureOf(painter.doc, alone, area, scaleFor(painter, area, ppi));
  await painter.pictures.show(context, picture.canvas, picture.rect, { opacity: 1, blendMode });
}

/** Returns the scale for a picture: at least the resolution to which other pictures are downsampled. */
export function scaleFor({ doc, options }: PdfFilePainter, { w, h }: Rect, asked?: number): number {
  const { downsample = 'none', ppi = USUAL_PPI } = options.images ?? {};
  const least = asked ?? (downsample === 'none' ? USUAL_PPI : ppi);
  return Math.min(Math.max(least, doc.root.rasterResolution || 0) / 72, LONGEST_SIDE / Math.max(w, h, 1));
}

/** Draws a node by itself, after loading the images in it. */
export async function pictureOf(doc: DocumentView, node: Node, area: Rect, scale: number): Promise<Picture> {
  const picture = emptyPicture(area, scale);
  const { context, canvas, rect } = picture;
  const draw = () => {
    context.reset();
    context.setTransform(scale, 0, 0, scale, -rect.x * scale, -rect.y * scale);
    const viewRect = inflateRect(rect, 2 / scale);
    drawNode(context, doc, node, { scale, viewRect, hairline: 1 / scale, textHints: true, strict: true });
  };
  const missed = imagesMissedBy(draw);
  if (missed.loading.length) {
    await imagesArrived(missed);
    draw();
  }
  return { canvas, context, rect };
}

/** Expands a rectangle to whole pixels, so that overlapping pictures of the same scale share their pixels. */
export function wholePixels({ x, y, w, h }: Rect, scale: number): Rect {
  const [left, top] = [Math.floor(x * scale), Math.floor(y * scale)];
  const width = Math.max(1, Math.ceil((x + w) * scale) - left);
  const height = Math.max(1, Math.ceil((y + h) * scale) - top);
  return { x: left / scale, y: top / scale, w: width / scale, h: height / scale };
}

/** Creates an empty picture for a part of the document. */
export function emptyPicture(area: Rect, scale: number): Picture {
  const rect = wholePixels(area, scale);
  const [width, height] = [rect.w, rect.h].map(side => Math.round(side * scale));
  return { ...newLayer(width, height, { willReadFrequently: true }), rect };
}
