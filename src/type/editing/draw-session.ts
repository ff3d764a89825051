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

/** Draws the frames of the edited text, the selection or caret, and underlines text in an input method. */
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

/** Underlines polygons. The second half of each one is its lower edge. */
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

/** Draws in the coordinates of a text. `pixel` is the size of a screen pixel there. */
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

/** Draws the frame of area text or the path of type on a path. Point text has neither. */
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
  // Uses a single path, since adjacent lines may overlap. `fill` closes the shapes, and `closePath` would be
  // slow here.
  context.beginPath();
  for (const [start, ...others] of polygons) {
    context.moveTo(start.x, start.y);
    for (const { x, y } of others) context.lineTo(x, y);
  }
  context.fill();
}

/** Draws the caret in black with a white outline, so that it is visible on any background. */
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
