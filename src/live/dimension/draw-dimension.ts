/*
 * Paints a dimension straight onto a canvas and estimates the area it covers. Both start from
 * `dimensionGeometry`, which takes held objects into account. `drawDimension` either returns false
 * before it touches the canvas, which leaves the dimension to the caller, or paints everything and
 * returns true. `drawLines` leaves colours, widths and caps changed, so it relies on the save and
 * restore around it.
 */
import type { BoundsKind } from '../../core/bounds/bounds-kind';
import { inflateRect, pointsBounds } from '../../core/bounds/rects';
import type { DocumentView } from '../../core/document/document-view';
import type { Point, Rect } from '../../core/geometry/types';
import type { DrawOptions } from '../../core/render/draw-options';
import { setFont } from '../../core/render/draw-text';
import { traceAnchors } from '../../core/render/trace-path';
import { dimensionEndShapes, heavyWidth } from './dimension-artwork';
import { type DimensionNode, type DimensionStyle, dimensionStyle } from './dimension-record';
import { dimensionGeometry } from './held-points';
import type { DimensionLayout } from './layout-parts';
import { stringStyle } from './measure-label';

/** Letters that every font of the program has. */
const PLAIN = /^[ -~°Ø]*$/;

/**
 * Draws a dimension on screen as its generated artwork would look. Hundreds follow a drag this way, since no text has to
 * be laid out for figures that are other ones in the next frame.
 */
export function drawDimension(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  dimension: DimensionNode,
  { outline, overprint, strict, skip }: DrawOptions,
): boolean {
  if (outline || overprint || strict || skip?.size) return false;
  const style = dimensionStyle(dimension.dim);
  const layout = dimensionGeometry(doc, dimension);
  const letters = PLAIN.test(layout.text) && stringStyle(style.fontFamily);
  if (!letters) return false;
  context.save();
  try {
    // Comes before the translation, because lines are in document coordinates while the label is
    // drawn around its own centre.
    drawLines(context, layout, style);
    const { x, y, angle } = layout.label;
    context.translate(x, y);
    context.rotate(angle);
    context.fillStyle = style.textColor;
    context.textAlign = 'center';
    context.textBaseline = 'alphabetic';
    context.textRendering = 'geometricPrecision';
    setFont(context, letters, style.fontSize, [1, 0, 0, 1, 0, 0]);
    // The baseline lies below the centre, by 4.2 for a size of 12, so that the figures sit about
    // the middle.
    context.fillText(layout.text, 0, 0.35 * style.fontSize);
  } finally {
    context.restore();
  }
  return true;
}

function drawLines(
  context: CanvasRenderingContext2D,
  { segments, arcs, ends }: DimensionLayout,
  style: DimensionStyle,
): void {
  context.strokeStyle = context.fillStyle = style.lineColor;
  context.lineWidth = style.lineWidth;
  // What was drawn before may have been dashed.
  context.setLineDash([]);
  context.lineCap = 'butt';
  context.beginPath();
  for (const [from, to] of segments) {
    context.moveTo(from.x, from.y);
    context.lineTo(to.x, to.y);
  }
  for (const { cx, cy, r, a0, sweep } of arcs) {
    // Without this move, `arc` would join the arc to the point before it.
    context.moveTo(cx + r * Math.cos(a0), cy + r * Math.sin(a0));
    // The flag has to follow the sign: from 0 with a sweep of −90°, the canvas would otherwise
    // draw the other 270°.
    context.arc(cx, cy, r, a0, a0 + sweep, sweep < 0);
  }
  context.stroke();
  context.lineJoin = 'round';
  for (const { anchors, closed, filled, heavy } of ends.flatMap(end => dimensionEndShapes(end, style))) {
    context.beginPath();
    traceAnchors(context, anchors, closed);
    if (filled) {
      context.fill();
      continue;
    }
    // Set for each shape, since a heavy one before it may have changed cap and width.
    context.lineCap = heavy ? 'butt' : 'round';
    context.lineWidth = heavy ? heavyWidth(style) : style.lineWidth;
    context.stroke();
  }
}

/** All that may get colour, without making the artwork; other bounds are measured. */
export function paintedBounds(
  doc: DocumentView,
  dimension: DimensionNode,
  kind: BoundsKind,
): Rect | undefined {
  if (kind !== 'painted') return undefined;
  const { endSize, lineWidth, fontSize } = dimensionStyle(dimension.dim);
  const { segments, arcs, ends, label } = dimensionGeometry(doc, dimension);
  const points: Point[] = [...segments.flat(), ...ends];
  const around = ({ x, y }: Point, reach: number) =>
    points.push({ x: x - reach, y: y - reach }, { x: x + reach, y: y + reach });
  // Takes the whole circle, however short the arc.
  for (const { cx, cy, r } of arcs) around({ x: cx, y: cy }, r);
  around(label, label.w + fontSize);
  // The ends went in as bare points; this margin makes room for their shapes.
  return inflateRect(pointsBounds(points), 2 * (endSize + lineWidth));
}
