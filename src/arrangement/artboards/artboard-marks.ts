import type { Editor } from '../../core/editor/editor';

/** Half the length of a center mark's lines, in screen pixels. */
const MARK = 6;

/** Draws the center marks and crosshairs of artboards. */
export function drawArtboardMarks(
  context: CanvasRenderingContext2D,
  { doc, view, viewOptions }: Editor,
  color: string,
): void {
  if (!viewOptions.artboards || view.rotation) return;
  context.strokeStyle = color;
  context.lineWidth = 1;
  context.setLineDash([]);
  context.beginPath();
  for (const { x, y, w, h, showCenter, showCross } of doc.artboards) {
    if (!showCenter && !showCross) continue;
    const center = view.toScreen(x + w / 2, y + h / 2);
    const [cx, cy] = [Math.round(center.x) + 0.5, Math.round(center.y) + 0.5];
    const cross = (left: number, top: number, right: number, bottom: number): void => {
      context.moveTo(left, cy);
      context.lineTo(right, cy);
      context.moveTo(cx, top);
      context.lineTo(cx, bottom);
    };
    if (showCenter) cross(cx - MARK, cy - MARK, cx + MARK, cy + MARK);
    if (!showCross) continue;
    const [from, to] = [view.toScreen(x, y), view.toScreen(x + w, y + h)];
    cross(from.x, from.y, to.x, to.y);
  }
  context.stroke();
}
