/*
 * Paints the handles of a gradient over the artwork, at screen positions worked out from the
 * annotator. The order of drawing is the stacking order: the ring of a radial gradient lies
 * lowest, then the bar, the midpoints, the end handles and the stops. The shape helpers share one
 * context and leave their colors and line widths set, so each sets what it needs before painting.
 * Line cap and dash are put back after use, because the helpers don't set them.
 */
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { selectedStop } from '../focus/gradient-stop-state';
import {
  type Annotator,
  aspectHandlePosition,
  barPoint,
  focalHandlePosition,
  gradientSpans,
  stopMarkerPosition,
} from './annotator';
import { type GradientPart, ringRadii } from './gradient-parts';

/** The color of selected and hovered parts on the canvas. */
export const HIGHLIGHT = '#3d7bfd';
const DARK = 'rgba(0, 0, 0, 0.75)';
/** The shortest span between stops that shows a midpoint, as a fraction of the bar. */
const SHORTEST_SPAN = 0.03;

type Context = CanvasRenderingContext2D;

/** Draws the gradient bar with all its handles, in screen pixels. */
export function drawAnnotator(
  context: Context,
  editor: Editor,
  annotator: Annotator,
  hovered: GradientPart['kind'] | null,
): void {
  const { paint, start, end } = annotator;
  if (paint.type === 'radial') drawRing(context, editor, annotator, hovered);
  context.lineCap = 'round';
  // The white line covers the middle 3 of the 5 dark pixels, which leaves a dark rim of 1 pixel on
  // both sides.
  strokeLine(context, start, end, DARK, 5);
  strokeLine(context, start, end, '#ffffff', 3);
  context.lineCap = 'butt';

  for (const { a, b, middle } of gradientSpans(paint)) {
    // Stops at 0.50 and 0.52 are only 0.02 apart, so their midpoint is left out.
    if (b.offset - a.offset < SHORTEST_SPAN) continue;
    const at = barPoint(annotator, middle);
    context.save();
    // Moving the origin to the midpoint first makes the square turn about its own center and
    // appear as a diamond. Without the restore, the later handles would be turned too.
    context.translate(at.x, at.y);
    context.rotate(Math.PI / 4);
    box(context, { x: 0, y: 0 }, 5, hovered === 'mid' ? HIGHLIGHT : '#ffffff', '#000000');
    context.restore();
  }
  disc(context, start, 5, '#ffffff', '#000000');
  box(context, end, 8, '#000000', '#ffffff');
  if (hovered === 'rotate') ring(context, end, 12, HIGHLIGHT, 1.5);

  const selected = selectedStop(paint.stops);
  paint.stops.forEach(({ offset, color }, i) => {
    const marker = stopMarkerPosition(annotator, offset);
    strokeLine(context, barPoint(annotator, offset), marker, DARK, 1);
    const [radius, edge, width] = i === selected ? [6, HIGHLIGHT, 2] : [5, '#000000', 1];
    ring(context, marker, radius + 1.5, '#ffffff', 1.5);
    disc(context, marker, radius, color, edge, width);
  });
}

function drawRing(
  context: Context,
  editor: Editor,
  annotator: Annotator,
  hovered: GradientPart['kind'] | null,
): void {
  const { start, end } = annotator;
  const [along, across] = ringRadii(annotator);
  // The ellipse is turned to the direction of the bar, so its `along` radius lies on the bar.
  const turn = Math.atan2(end.y - start.y, end.x - start.x);
  const path = new Path2D();
  path.ellipse(start.x, start.y, along, across, turn, 0, 2 * Math.PI);
  dashedLine(context, path, [4, 3]);
  disc(context, aspectHandlePosition(editor, annotator), 3.5, '#000000', '#ffffff');
  const focal = focalHandlePosition(editor, annotator);
  // Without a focal position, the ring and the aspect handle are all there is to draw.
  if (!focal) return;
  const line = new Path2D();
  line.moveTo(start.x, start.y);
  line.lineTo(focal.x, focal.y);
  dashedLine(context, line, [2, 2]);
  // This ring covers radii 2.5 to 5.5 and the next one 3.25 to 4.75, so a white rim stays visible
  // on both sides.
  ring(context, focal, 4, '#ffffff', 3);
  ring(context, focal, 4, hovered === 'focal' ? HIGHLIGHT : '#000000', 1.5);
}

/** Draws a thin dashed line that is visible on both light and dark artwork. */
function dashedLine(context: Context, path: Path2D, dash: number[]): void {
  context.lineWidth = 1;
  context.strokeStyle = 'rgba(255, 255, 255, 0.85)';
  context.stroke(path);
  // The white line is already drawn without gaps, so it shows between the black dashes.
  context.setLineDash(dash);
  context.strokeStyle = '#000000';
  context.stroke(path);
  context.setLineDash([]);
}

export function strokeLine(context: Context, from: Point, to: Point, color: string, width: number): void {
  context.beginPath();
  context.moveTo(from.x, from.y);
  context.lineTo(to.x, to.y);
  context.strokeStyle = color;
  context.lineWidth = width;
  context.stroke();
}

export function disc(
  context: Context,
  { x, y }: Point,
  radius: number,
  color: string,
  edge: string,
  width = 1,
): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fillStyle = color;
  context.fill();
  context.strokeStyle = edge;
  context.lineWidth = width;
  context.stroke();
}

export function ring(context: Context, { x, y }: Point, radius: number, color: string, width: number): void {
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.strokeStyle = color;
  context.lineWidth = width;
  context.stroke();
}

function box(context: Context, { x, y }: Point, size: number, color: string, edge: string): void {
  context.fillStyle = color;
  context.fillRect(x - size / 2, y - size / 2, size, size);
  context.strokeStyle = edge;
  context.lineWidth = 1;
  context.strokeRect(x - size / 2, y - size / 2, size, size);
}
