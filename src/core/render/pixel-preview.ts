import type { View } from '../editor/view';
import { newLayer } from './offscreen-layers';

/** From this zoom on, lines show where the pixels meet. */
const GRID_ZOOM = 6;

/** Replaces what was drawn by what it looks like in pixels of one point each. */
export function drawPixelPreview(
  context: CanvasRenderingContext2D,
  art: HTMLCanvasElement,
  view: Pick<View, 'zoom' | 'dpr'>,
  grid: boolean,
): void {
  if (view.zoom <= 1) return;
  const scale = view.zoom * view.dpr;
  const { width, height } = art;
  const small = newLayer(Math.ceil(width / scale), Math.ceil(height / scale));
  const { width: columns, height: rows } = small.canvas;
  small.context.imageSmoothingQuality = 'high';
  small.context.drawImage(art, 0, 0, width / scale, height / scale);
  context.save();
  context.resetTransform();
  context.imageSmoothingEnabled = false;
  context.drawImage(small.canvas, 0, 0, columns * scale, rows * scale);
  if (grid && view.zoom >= GRID_ZOOM) {
    context.strokeStyle = 'rgba(128, 128, 128, 0.35)';
    context.lineWidth = 1;
    context.setLineDash([]);
    context.beginPath();
    for (let i = 1; i < columns; i++) {
      const x = Math.round(i * scale) + 0.5;
      context.moveTo(x, 0);
      context.lineTo(x, height);
    }
    for (let i = 1; i < rows; i++) {
      const y = Math.round(i * scale) + 0.5;
      context.moveTo(0, y);
      context.lineTo(width, y);
    }
    context.stroke();
  }
  context.restore();
}
