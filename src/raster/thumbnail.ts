import { timeSlices } from '../base/time-slices';
import { inflateRect } from '../core/bounds/rects';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import { asDrawn } from '../core/document/edited-in-place';
import { shownLayers } from '../core/editor/export-region';
import type { Rect } from '../core/geometry/types';
import { drawPart } from '../core/render/device-rect';
import { drawNode } from '../core/render/draw-node';

/** The number of objects that are drawn without a pause. */
const OBJECTS_AT_ONCE = 4000;

/**
 * Draws a thumbnail of a region or of some of its nodes on white, with a maximum side length of `size`
 * pixels. Synchronous, so images and fonts that aren't loaded yet are left out.
 */
export function thumbnail(
  source: DocumentView,
  rect: Rect,
  size = 160,
  ids?: readonly string[],
): HTMLCanvasElement {
  const { canvas, drawRows } = startThumbnail(source, rect, size, ids);
  drawRows(0, canvas.height);
  return canvas;
}

/**
 * Like `thumbnail`, for large documents. Draws rows in time slices to keep the page responsive. Edges can
 * differ slightly where slices meet.
 */
export async function thumbnailInSlices(doc: Document, rect: Rect, size: number): Promise<HTMLCanvasElement> {
  const { canvas, drawRows } = startThumbnail(doc, rect, size);
  const { height } = canvas;
  const rows = Math.ceil(height / Math.max(1, doc.nodes.size / OBJECTS_AT_ONCE));
  const version = doc.nodesVersion;
  const pause = timeSlices();
  for (let y = 0; y < height && doc.nodesVersion === version; y += rows) {
    drawRows(y, rows);
    await pause();
  }
  // If the document has changed meanwhile, the rows show different versions.
  if (doc.nodesVersion !== version) drawRows(0, height);
  return canvas;
}

function startThumbnail(source: DocumentView, rect: Rect, size: number, ids?: readonly string[]) {
  const scale = size / Math.max(rect.w, rect.h, 1);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(rect.w * scale));
  canvas.height = Math.max(1, Math.round(rect.h * scale));
  const context = canvas.getContext('2d')!;
  /** Draws some rows and replaces what was there. */
  const drawRows = (y: number, rows: number) => {
    const doc = asDrawn(source);
    const seen = { x: rect.x, y: rect.y + y / scale, w: rect.w, h: rows / scale };
    // Hairlines are wider in thumbnails than in the document.
    const look = { viewRect: inflateRect(seen, 2 / scale), isPart: true, scale, hairline: 1 / scale };
    drawPart(context, { x: 0, y, w: canvas.width, h: rows }, () => {
      context.fillStyle = '#ffffff';
      context.fillRect(0, y, canvas.width, rows);
      context.scale(scale, scale);
      context.translate(-rect.x, -rect.y);
      for (const id of ids ?? shownLayers(source)) drawNode(context, doc, doc.get(id), look);
    });
  };
  return { canvas, drawRows };
}
