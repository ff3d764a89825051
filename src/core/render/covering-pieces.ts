/*
 * Paints the covering pieces of a group or of live artwork once more, above what the context
 * already shows. The pieces go in their order to a pooled layer the size of the node's painted
 * box, where covering ones add pixels and the others erase what lies below them. What remains is
 * copied to the context in device pixels.
 */
import { sharedBounds } from '../bounds/node-bounds';
import { childRecords, type DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { generateLive } from '../live/generate-live';
import { artworkKindOf } from '../live/live-kinds';
import { contextMatrix, devicePixelRect } from './device-rect';
import type { DrawOptions } from './draw-options';
import type { PaintNode } from './knockout-group';
import { offscreenLayerPool } from './offscreen-layers';

/**
 * Draws above a stroke that was mixed with what lies beneath those of its pieces that cover that, such as the white veins
 * of a leaf: mixed along, they would be lost.
 */
export function drawCoveringPieces(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node,
  options: DrawOptions,
  paintNode: PaintNode,
): void {
  const { pieces, home, x, y } = piecesOf(doc, node);
  if (!pieces.some(covers) || pieces.every(covers)) return;
  const bounds = sharedBounds(doc, node, 'painted');
  const rect = bounds && devicePixelRect(context, bounds, 0);
  if (!rect) return;
  const layer = offscreenLayerPool.acquire(rect.w, rect.h);
  const [a, b, c, d, e, f] = contextMatrix(context);
  // Puts the corner of the pixel rectangle at the layer's corner: with e = 320 and rect.x = 300,
  // the origin lands 20 pixels into the layer.
  layer.context.setTransform(a, b, c, d, e - rect.x, f - rect.y);
  layer.context.translate(x, y);
  const inner = { ...options, viewRect: undefined, leafFilter: null, paintRange: null, overprint: false };
  for (const piece of pieces) {
    // The others lie over those before them.
    layer.context.globalCompositeOperation = covers(piece) ? 'source-over' : 'destination-out';
    paintNode(layer.context, home, piece, inner);
  }
  context.save();
  // The layer already holds device pixels, so the context's matrix would be applied twice.
  context.resetTransform();
  context.globalAlpha *= node.opacity ?? 1;
  context.drawImage(layer.canvas, rect.x, rect.y);
  context.restore();
  offscreenLayerPool.release(layer);
}

interface Pieces {
  pieces: readonly Node[];
  home: DocumentView;
  x: number;
  y: number;
}

function piecesOf(doc: DocumentView, node: Node): Pieces {
  if (node.type === 'group') return { pieces: childRecords(doc, node), home: doc, x: 0, y: 0 };
  // An empty list makes the caller return before it takes a layer.
  if (!artworkKindOf(node)?.paintsStroke) return { pieces: [], home: doc, x: 0, y: 0 };
  const result = generateLive(doc, node);
  // Without `moved`, the items come from the result itself and aren't shifted.
  const { from = result, x = 0, y = 0 } = result.moved ?? {};
  return { pieces: from.items, home: from.vdoc ?? doc, x, y };
}

const covers = (piece: Node): boolean => !piece.hidden && !piece.overprintFill && !piece.overprintStroke;
