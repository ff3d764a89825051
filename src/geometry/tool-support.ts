import type { Editor } from '../core/editor/editor';
import type { Point, Rect } from '../core/geometry/types';

/** What the cutting, erasing and sketching tools share. Where a move has led tells `passedSamples` of `core/editor/tool-event.ts`. */

/** The box around the points, grown on every side. */
export function pointsBounds(points: readonly Point[], pad = 0): Rect {
  let [left, top, right, bottom] = [Infinity, Infinity, -Infinity, -Infinity];
  for (const { x, y } of points) {
    left = Math.min(left, x);
    top = Math.min(top, y);
    right = Math.max(right, x);
    bottom = Math.max(bottom, y);
  }
  return { x: left - pad, y: top - pad, w: right - left + 2 * pad, h: bottom - top + 2 * pad };
}

/** Strokes a line through document points on the overlay; width and dash are in screen pixels. */
export function drawDocPolyline(
  context: CanvasRenderingContext2D,
  editor: Editor,
  points: readonly Point[],
  color: string,
  width = 1,
  dash: number[] = [],
): void {
  if (points.length < 2) return;
  context.save();
  context.beginPath();
  for (const point of points) {
    const { x, y } = editor.view.toScreen(point.x, point.y);
    context.lineTo(x, y);
  }
  context.lineCap = 'round';
  context.lineJoin = 'round';
  context.strokeStyle = color;
  context.lineWidth = width;
  context.setLineDash(dash);
  context.stroke();
  context.restore();
}
