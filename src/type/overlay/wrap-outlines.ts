import type { Editor } from '../../core/editor/editor';
import { wrapOffset, wrapPolygons } from '../wrap/text-wraps';

/** Draws the outlines that text wraps around, for the selected objects. */
export function drawWrapOutlines(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, selection, view } = editor;
  for (const id of selection) {
    const node = doc.get(id);
    if (!node?.textWrap || doc.isHidden(id)) continue;
    const path = new Path2D();
    for (const outline of wrapPolygons(doc, node)) {
      for (const [i, { x, y }] of outline.entries()) path[i ? 'lineTo' : 'moveTo'](x, y);
      path.closePath();
    }
    const offset = Math.abs(wrapOffset(node));
    context.save();
    context.transform(...view.matrix);
    if (offset) {
      context.lineJoin = 'round';
      context.lineWidth = 2 * offset;
      context.strokeStyle = 'rgba(79, 128, 255, 0.16)';
      context.stroke(path);
    }
    context.lineWidth = 1 / view.zoom;
    context.setLineDash([3 / view.zoom, 3 / view.zoom]);
    context.strokeStyle = 'rgba(79, 128, 255, 0.8)';
    context.stroke(path);
    context.restore();
  }
}
