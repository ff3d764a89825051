import type { Editor } from '../core/editor/editor';
import { squaredDistanceToSpan } from '../core/geometry/fit-curves';
import type { Point } from '../core/geometry/types';

/**
 * Shared helpers of the cutting, erasing and sketching tools. For pointer samples see `passedSamples` in
 * `core/editor/tool-event.ts`.
 */

/** Returns the distance of a point from a line segment. */
export function pointSegmentDistance(point: Point, a: Point, b: Point): number {
  return Math.sqrt(squaredDistanceToSpan(point, a, b));
}

/** Draws a line through document points on the overlay. Width and dash are in screen pixels. */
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

/** Draws a path in document coordinates on the overlay, with a dashed line 1.5 screen pixels wide. */
export function drawDocPath(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  path: Path2D,
  { line, fill }: { line: string; fill?: string },
): void {
  const pixel = 1 / view.zoom;
  context.save();
  context.transform(...view.matrix);
  if (fill) {
    context.fillStyle = fill;
    context.fill(path);
  }
  context.strokeStyle = line;
  context.lineWidth = 1.5 * pixel;
  context.setLineDash([4 * pixel, 3 * pixel]);
  context.stroke(path);
  context.restore();
}
