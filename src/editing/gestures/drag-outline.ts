import { rectCorners } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { Point, Rect } from '../../core/geometry/types';

const COLOR = '#7a7a7a';

/** Draws the dashed outline of a drag. `points` are in document coordinates. */
export function drawDragOutline(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  points: readonly Point[],
  closed = false,
  color = COLOR,
): void {
  context.save();
  context.strokeStyle = color;
  context.lineWidth = 1;
  context.setLineDash([3, 3]);
  context.beginPath();
  points.forEach((point, i) => {
    const at = view.toScreen(point.x, point.y);
    // Lines at half pixels are crisp.
    const [x, y] = [Math.round(at.x) + 0.5, Math.round(at.y) + 0.5];
    if (i) context.lineTo(x, y);
    else context.moveTo(x, y);
  });
  if (closed) context.closePath();
  context.stroke();
  context.restore();
}

/** Draws a marquee aligned with the document's axes, also on a rotated canvas. */
export function drawMarquee(
  context: CanvasRenderingContext2D,
  editor: Editor,
  rect: Rect,
  color?: string,
): void {
  drawDragOutline(context, editor, rectCorners(rect), true, color);
}
