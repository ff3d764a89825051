import { timeSlices } from '../base/time-slices';
import { inflateRect } from '../core/bounds/rects';
import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import { asDrawn } from '../core/document/edited-in-place';
import { shownLayers } from '../core/editor/export-region';
import type { Rect } from '../core/geometry/types';
import { drawPart } from '../core/render/device-rect';
import { drawNode } from '../core/render/draw-node';

/** So many objects are drawn without a pause. */
const OBJECTS_AT_ONCE = 4000;

/**
 * A small picture on white of what files show of a rectangle of a document, or of some nodes in it, at most `size` pixels
 * long. It is drawn at once: pictures and fonts that aren't here yet are left out.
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
 * The same for large documents: some rows of pixels after the others, between which the page goes on. Where they meet,
 * edges may differ by a trace.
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
  // Where somebody went on drawing meanwhile, the rows show different states.
  if (doc.nodesVersion !== version) drawRows(0, height);
  return canvas;
}

function startThumbnail(source: DocumentView, rect: Rect, size: number, ids?: readonly string[]) {
  const scale = size / Math.max(rect.w, rect.h, 1);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(rect.w * scale));
  canvas.height = Math.max(1, Math.round(rect.h * scale));
  const context = canvas.getContext('2d')!;
  /** Draws some rows of pixels, in place of what was there before. */
  const drawRows = (y: number, rows: number) => {
    const doc = asDrawn(source);
    const seen = { x: rect.x, y: rect.y + y / scale, w: rect.w, h: rows / scale };
    // Thin lines are wider here than in the document.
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
