import type { Editor } from '../../core/editor/editor';
import { CANVAS_FONT } from '../../core/render/screen/canvas-marks';
import { strokeRect } from './print-tiling';

const INK = 'rgba(80, 160, 90, 0.95)';
/** The safe areas for action and titles, as fractions of the frame. */
const SAFE_AREAS = [0.9, 0.8];

/** Returns the distance between ticks in points: a power of ten, at least 1, that takes at least 8 pixels. */
export function videoRulerStep(zoom: number): number {
  return Math.max(1, 10 ** Math.ceil(Math.log10(8 / zoom)));
}

/** Draws the rulers, center mark and safe areas of the active artboard, in screen pixels. */
export function drawVideoRulers(context: CanvasRenderingContext2D, editor: Editor): void {
  const board = editor.artboard();
  if (!board) return;
  const { view } = editor;
  const { x, y, w, h } = board;
  const unit = 1 / view.zoom;
  const step = videoRulerStep(view.zoom);
  const line = (x1: number, y1: number, x2: number, y2: number): void => {
    const [a, b] = [view.toScreen(x1, y1), view.toScreen(x2, y2)];
    context.moveTo(a.x, a.y);
    context.lineTo(b.x, b.y);
  };
  const tickLength = (k: number): number => (k % 10 === 0 ? 10 : k % 5 === 0 ? 6 : 3) * unit;

  context.strokeStyle = context.fillStyle = INK;
  context.lineWidth = 1;
  context.font = `9px ${CANVAS_FONT}`;
  context.setLineDash([]);
  context.beginPath();
  for (let k = 0; k * step <= w + 1e-6; k++) {
    const at = x + k * step;
    line(at, y, at, y + tickLength(k));
    if (!k || k % 10) continue;
    const label = view.toScreen(at, y);
    context.fillText(String(Math.round(k * step)), label.x + 2, label.y + 18);
  }
  for (let k = 0; k * step <= h + 1e-6; k++) line(x, y + k * step, x + tickLength(k), y + k * step);
  const [cx, cy, arm] = [x + w / 2, y + h / 2, 12 * unit];
  line(cx - arm, cy, cx + arm, cy);
  line(cx, cy - arm, cx, cy + arm);
  context.stroke();

  context.setLineDash([4, 4]);
  for (const part of SAFE_AREAS)
    strokeRect(context, view, {
      x: cx - (w * part) / 2,
      y: cy - (h * part) / 2,
      w: w * part,
      h: h * part,
    });
}
