/*
 * Draws the overlay for editing stroke widths: the path itself, a handle for each width point, and
 * a dashed handle where a click would add one. Places are computed in document coordinates and
 * converted to the screen before drawing, so handles keep their size at any zoom. The colors and
 * the dash change on the way, so the canvas state is saved first and restored last.
 */
import type { CompoundNode, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import { isUniformProfile, normalizeWidthProfile, widthProfileAt } from '../../engines/brushes/width-profile';
import type { WidthPart } from './width-parts';
import {
  pointPlaces,
  type WidthLine,
  type WidthPointPlaces,
  type WidthSide,
  widthLines,
} from './width-strokes';

const BLUE = '#3d7bfd';
const SPINE = 'rgba(61, 123, 253, 0.9)';
const OFFERED = 'rgba(61, 123, 253, 0.7)';
const WHITE = '#ffffff';

export interface ShownPoints {
  /**
   * Indexes into the profile, which all lines of a compound path share. A selected point is
   * therefore highlighted on each line.
   */
  selected: ReadonlySet<number>;
  /** The part of this node under the pointer. */
  hovered: WidthPart | null;
  /**
   * Hides the offered point, which would only distract during a drag.
   */
  dragging: boolean;
}

/** Draws the path of a stroke, its width points, and the point that a click would add. */
export function drawWidthPoints(
  context: CanvasRenderingContext2D,
  editor: Editor,
  node: PathNode | CompoundNode,
  { selected, hovered, dragging }: ShownPoints,
): void {
  const lines = widthLines(editor.doc, node);
  context.save();
  context.lineWidth = 1;
  context.strokeStyle = SPINE;
  for (const line of lines) drawSpine(context, editor, line);
  // A uniform profile shows no points, even if the node stores one.
  const points = isUniformProfile(node.widthProfile) ? [] : normalizeWidthProfile(node.widthProfile);
  const held = hovered && hovered.kind !== 'stroke' ? hovered : null;
  for (const [i, line] of lines.entries())
    points.forEach((point, index) => {
      // The same index occurs on each line, so the line must match too. Otherwise hovering one
      // handle would light it up on all of them.
      const isHeld = held?.line === i && held.index === index;
      drawPoint(context, onScreen(editor, pointPlaces(line, point)), {
        selected: selected.has(index),
        side: isHeld && held.kind === 'side' ? held.side : null,
        radius: isHeld && held.kind === 'center' ? 5 : 4,
      });
    });
  // The last check skips a hovered line that the node doesn't have.
  if (hovered?.kind === 'stroke' && !dragging && lines[hovered.line]) {
    // Takes the width that the stroke has at this position now, so the handle ends on its current
    // edges.
    const offered = { t: hovered.t, ...widthProfileAt(node.widthProfile)(hovered.t) };
    context.strokeStyle = OFFERED;
    context.setLineDash([3, 3]);
    drawPoint(context, onScreen(editor, pointPlaces(lines[hovered.line], offered)));
  }
  context.restore();
}

function drawSpine(context: CanvasRenderingContext2D, { view }: Editor, { spine }: WidthLine): void {
  context.beginPath();
  // Each run starts with its own `moveTo`, so that separate runs aren't joined by a line.
  for (const run of spine.segs)
    run.forEach(({ x, y }, i) => {
      const at = view.toScreen(x, y);
      if (i) context.lineTo(at.x, at.y);
      else context.moveTo(at.x, at.y);
    });
  context.stroke();
}

function onScreen({ view }: Editor, { center, l, r }: WidthPointPlaces): WidthPointPlaces {
  const [c, left, right] = [center, l, r].map(({ x, y }) => view.toScreen(x, y));
  return { center: c, l: left, r: right };
}

interface PointLook {
  selected: boolean;
  /** The side under the pointer. */
  side: WidthSide | null;
  radius: number;
}

/**
 * The default look is for the offered point, which is neither selected nor held.
 */
function drawPoint(
  context: CanvasRenderingContext2D,
  { center, l, r }: WidthPointPlaces,
  { selected, side, radius }: PointLook = { selected: false, side: null, radius: 4 },
): void {
  context.beginPath();
  context.moveTo(l.x, l.y);
  context.lineTo(r.x, r.y);
  context.stroke();
  // The diamonds and the circle come after the connecting line, because their fill has to cover
  // it.
  drawDiamond(context, l, side === 'l');
  drawDiamond(context, r, side === 'r');
  context.beginPath();
  context.arc(center.x, center.y, radius, 0, 2 * Math.PI);
  fillAndStroke(context, selected);
}

function drawDiamond(context: CanvasRenderingContext2D, { x, y }: Point, filled: boolean): void {
  // The distance from the center to a corner, about 4.24, which gives the diamond sides of 6
  // pixels.
  const reach = 3 * Math.SQRT2;
  context.beginPath();
  context.moveTo(x, y - reach);
  context.lineTo(x + reach, y);
  context.lineTo(x, y + reach);
  context.lineTo(x - reach, y);
  context.closePath();
  fillAndStroke(context, filled);
}

function fillAndStroke(context: CanvasRenderingContext2D, filled: boolean): void {
  context.fillStyle = filled ? BLUE : WHITE;
  context.fill();
  context.stroke();
}
