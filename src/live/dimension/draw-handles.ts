/*
 * Draws the handles of selected dimensions over the artwork: the dimension line, a square at each
 * draggable point and a diamond at the label. Positions come from dimensionGeometry in document
 * coordinates and pass through view.toScreen, while the sizes of the marks are constants that zoom
 * doesn't change.
 */
import type { Editor } from '../../core/editor/editor';
import { layerColorOf } from '../../core/render/selection-outlines';
import { selectedDimensions } from './dimension-choices';
import type { DimensionNode } from './dimension-record';
import { pointHandles } from './handles';
import { dimensionGeometry, holdsOf } from './held-points';

/** Draws the handles of selected dimensions. Points that are attached to an object are filled. */
export function dimensionHandlesPainter(context: CanvasRenderingContext2D, editor: Editor): void {
  if (!editor.viewOptions.edges) return;
  for (const node of selectedDimensions(editor)) {
    context.save();
    // Must be set before drawHandles, which reads it back from the context to fill attached
    // points.
    context.strokeStyle = layerColorOf(editor, node.id);
    context.lineWidth = 1;
    drawHandles(context, editor, node);
    context.restore();
  }
}

function drawHandles(context: CanvasRenderingContext2D, editor: Editor, node: DimensionNode): void {
  const { view } = editor;
  const { track, effective, label } = dimensionGeometry(editor.doc, node);
  context.beginPath();
  // On an empty path the first lineTo only sets the start point, so no moveTo is needed.
  for (const { x, y } of track) {
    const at = view.toScreen(x, y);
    context.lineTo(at.x, at.y);
  }
  context.stroke();

  const held = new Set(holdsOf(node).map(([part]) => part));
  for (const part of pointHandles(node)) {
    const place = effective[part];
    if (!place) continue;
    const at = view.toScreen(place.x, place.y);
    context.fillStyle = held.has(part) ? context.strokeStyle : '#ffffff';
    context.beginPath();
    // Rounding and the 3.5 offset put the edges on half units, so a stroke of width 1 covers whole
    // ones: 100.3 gives edges at 96.5 and 103.5, and the left stroke covers 96 to 97.
    context.rect(Math.round(at.x) - 3.5, Math.round(at.y) - 3.5, 7, 7);
    context.fill();
    context.stroke();
  }

  // Not filled, so that the label stays legible.
  const { x, y } = view.toScreen(label.x, label.y);
  context.beginPath();
  context.moveTo(x, y - 4);
  context.lineTo(x + 4, y);
  context.lineTo(x, y + 4);
  context.lineTo(x - 4, y);
  context.closePath();
  context.stroke();
}
