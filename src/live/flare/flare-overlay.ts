import type { Editor } from '../../core/editor/editor';
import { layerColorOf } from '../../core/render/selection-outlines';
import { flareHandles } from './flare-record';
import { selectedFlares } from './flare-style';

/** Draws the handles of selected flares: the center and the end of the rings. */
export function drawFlareHandles(context: CanvasRenderingContext2D, editor: Editor): void {
  if (!editor.viewOptions.edges) return;
  for (const flare of selectedFlares(editor)) {
    const handles = flareHandles(flare);
    const center = editor.view.toScreen(handles.center.x, handles.center.y);
    const end = editor.view.toScreen(handles.end.x, handles.end.y);
    context.save();
    context.strokeStyle = layerColorOf(editor, flare.id);
    context.lineWidth = 1;
    context.setLineDash([3, 3]);
    context.beginPath();
    context.moveTo(center.x, center.y);
    context.lineTo(end.x, end.y);
    context.stroke();
    context.setLineDash([]);
    context.beginPath();
    context.moveTo(center.x - 7, center.y);
    context.lineTo(center.x + 7, center.y);
    context.moveTo(center.x, center.y - 7);
    context.lineTo(center.x, center.y + 7);
    context.stroke();
    context.beginPath();
    context.arc(end.x, end.y, 4, 0, 2 * Math.PI);
    context.fillStyle = '#ffffff';
    context.fill();
    context.stroke();
    context.restore();
  }
}
