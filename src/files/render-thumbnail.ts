import { settleWithin } from '../base/settle-within';
import type { Document } from '../core/document/document';
import { CanvasPool } from '../core/render/canvas-pool';
import { decodedImage, imagesMissedBy } from '../core/render/decoded-images';
import { drawLayers } from '../core/render/draw-node';

/** How long the pictures in a document may take to be decoded, in milliseconds. */
const IMAGE_WAIT = 800;

/** A small picture of one artboard as a PNG data URL; null when it can't be drawn. */
export async function renderThumbnail(
  doc: Document,
  { size = 256, artboard = 0 }: { size?: number; artboard?: number } = {},
): Promise<string | null> {
  const board = doc.artboards[artboard] ?? doc.artboards[0];
  if (!board) return null;
  try {
    const pictures = imagesMissedBy(() =>
      doc.walk(node => void (node.type === 'image' && decodedImage(doc, node.asset))),
    );
    await settleWithin(pictures, IMAGE_WAIT);
    const scale = size / Math.max(board.w, board.h);
    const [width, height] = [board.w, board.h].map(side => Math.max(1, Math.round(side * scale)));
    const canvas = Object.assign(document.createElement('canvas'), { width, height });
    const context = canvas.getContext('2d')!;
    context.fillStyle = '#ffffff';
    context.fillRect(0, 0, width, height);
    context.scale(scale, scale);
    context.translate(-board.x, -board.y);
    context.beginPath();
    context.rect(board.x, board.y, board.w, board.h);
    context.clip();
    drawLayers(context, doc, {
      viewRect: board,
      outline: false,
      hairline: 1 / scale,
      scale,
      layerPool: new CanvasPool(width, height),
      layerFilter: layer => !layer.template,
    });
    // The browser would put off any other way until it has nothing else to do.
    return canvas.toDataURL();
  } catch {
    return null;
  }
}
