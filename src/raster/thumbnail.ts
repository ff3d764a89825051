import type { DocumentView } from '../core/document/document-view';
import { asDrawn } from '../core/document/edited-in-place';
import { shownLayers } from '../core/editor/export-region';
import type { Rect } from '../core/geometry/types';
import { drawNode } from '../core/render/draw-node';

/**
 * A small picture on white of what files show of a rectangle of a document, or of some nodes in it, at most `size` pixels
 * long. It is drawn at once: pictures and fonts that aren't here yet are left out.
 */
export function thumbnail(
  source: DocumentView,
  rect: Rect,
  size = 160,
  ids: readonly string[] = shownLayers(source),
): HTMLCanvasElement {
  const doc = asDrawn(source);
  const scale = size / Math.max(rect.w, rect.h, 1);
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(rect.w * scale));
  canvas.height = Math.max(1, Math.round(rect.h * scale));
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.scale(scale, scale);
  context.translate(-rect.x, -rect.y);
  for (const id of ids) drawNode(context, doc, doc.get(id), { viewRect: rect, scale, hairline: 1 / scale });
  return canvas;
}
