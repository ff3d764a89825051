import type { TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { multiplyMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { shownText } from '../../core/live/shown-copies';
import { layerColorOf } from '../../core/render/selection-outlines';
import { tracedPath } from '../../core/render/trace-path';
import { hasAreaShape } from '../../engines/type/layout/area-shape';
import { type CaretGeometry, caretGeometry, selectionRects } from '../../engines/type/layout/caret';
import type { TextRange, TypeSession } from './type-session';

/** Draws the frames of the edited text, its range or its caret, and what an input method is composing. */
export function drawSession(context: CanvasRenderingContext2D, session: TypeSession): void {
  const { node, layout, editor, range, blinkOn, composing } = session;
  if (!node || !layout) return;
  const color = layerColorOf(editor, node.id);
  for (const frame of layout.frames ?? [node])
    inNodeSpace(context, editor, frame, pixel => strokeFrame(context, frame, color, pixel));
  inNodeSpace(context, editor, node, pixel => {
    if (range.end > range.start) fillRange(context, selectionRects(layout, range.start, range.end), color);
    else if (blinkOn) strokeCaret(context, caretGeometry(layout, session.caret, session.endsLine), pixel);
    if (!composing) return;
    const underline = ({ start, end }: TextRange, weight: number) =>
      strokeLowerEdges(context, selectionRects(layout, start, end), weight * pixel);
    underline(composing, 1);
    underline(composing.clause, 2.5);
  });
}

/** The lower edge is the second half of each polygon. */
function strokeLowerEdges(
  context: CanvasRenderingContext2D,
  polygons: readonly Point[][],
  width: number,
): void {
  context.strokeStyle = '#000000';
  context.lineWidth = width;
  context.beginPath();
  for (const polygon of polygons) {
    const [first, ...others] = polygon.slice(polygon.length / 2);
    context.moveTo(first.x, first.y);
    for (const { x, y } of others) context.lineTo(x, y);
  }
  context.stroke();
}

/** Draws in a text's own space, in which a screen pixel is `pixel` long. */
function inNodeSpace(
  context: CanvasRenderingContext2D,
  { doc, view }: Editor,
  node: TextNode,
  draw: (pixel: number) => void,
): void {
  const matrix = multiplyMatrix(view.matrix, shownText(doc, node).transform);
  context.save();
  context.transform(...matrix);
  draw(1 / (Math.hypot(matrix[0], matrix[1]) || 1));
  context.restore();
}

/** The frame of area text, or the path that text runs along; point text has neither. */
function strokeFrame(context: CanvasRenderingContext2D, node: TextNode, color: string, pixel: number): void {
  context.strokeStyle = color;
  context.lineWidth = pixel;
  if (node.kind === 'path')
    context.stroke(tracedPath([{ anchors: node.pathAnchors ?? [], closed: !!node.pathClosed }]));
  else if (node.kind === 'area' && hasAreaShape(node) && !node.vertical)
    context.stroke(tracedPath([{ anchors: node.areaPath, closed: true }]));
  else if (node.kind === 'area') context.strokeRect(node.x, node.y, node.width, node.height);
}

function fillRange(context: CanvasRenderingContext2D, polygons: readonly Point[][], color: string): void {
  context.fillStyle = color;
  context.globalAlpha = 0.32;
  // One path, since neighbouring lines may overlap. Filling closes it: each `closePath` would measure all of it.
  context.beginPath();
  for (const [start, ...others] of polygons) {
    context.moveTo(start.x, start.y);
    for (const { x, y } of others) context.lineTo(x, y);
  }
  context.fill();
}

/** Black with a white halo beneath, so that it shows on any ground. */
function strokeCaret(context: CanvasRenderingContext2D, { top, bottom }: CaretGeometry, pixel: number): void {
  context.beginPath();
  context.moveTo(top.x, top.y);
  context.lineTo(bottom.x, bottom.y);
  context.strokeStyle = '#000000';
  context.lineWidth = 1.5 * pixel;
  context.stroke();
  context.globalCompositeOperation = 'destination-over';
  context.strokeStyle = '#ffffff';
  context.lineWidth = 3.5 * pixel;
  context.stroke();
}
