import type { Editor } from '../../core/editor/editor';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { withDocumentTransform } from '../../core/render/overlay-batch';
import { tracedPath } from '../../core/render/trace-path';
import { selectedLiveGroups } from '../selected-live-groups';
import { type InterlaceNode, isInterlace } from './interlace-records';

/** Draws the outlines of a group's zones. The dash lengths are in screen pixels. */
export function drawZones(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  { live }: InterlaceNode,
  color: string,
  dash: readonly number[],
): void {
  withDocumentTransform(context, view, () => {
    context.strokeStyle = color;
    context.lineWidth = 1 / view.zoom;
    context.setLineDash(dash.map(length => length / view.zoom));
    for (const { subpaths } of live.zones) context.stroke(tracedPath(subpaths));
  });
}

/** Draws the zones of selected groups. The Interlace tool draws them itself. */
export function drawSelectedZones(
  context: CanvasRenderingContext2D,
  editor: Editor,
  colors: ThemeColors,
): void {
  if (editor.toolsInHand().some(({ id }) => id === 'interlace')) return;
  context.save();
  context.globalAlpha = 0.6;
  for (const group of selectedLiveGroups(editor, isInterlace))
    drawZones(context, editor, group, colors.selection || '#4f80ff', [3, 3]);
  context.restore();
}
