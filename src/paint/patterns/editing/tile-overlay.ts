/*
 * Strokes the bounds of the repeating cell and the tile's outline on the canvas, and adds square
 * handles while the tile tool is active. Outlines are computed relative to the tile's origin, then
 * shifted by its position and converted to screen coordinates.
 */
import { rectCorners } from '../../../core/bounds/rects';
import type { Editor } from '../../../core/editor/editor';
import type { Point } from '../../../core/geometry/types';
import { boundingBoxHandles } from '../../../core/render/bounding-box';
import { drawAnchorSquare } from '../../../core/render/overlay-batch';
import { tileLattice, tileOutline } from '../../../engines/paint/tiling';
import { patternEditLayer } from './edit-layer';
import { editStateWithTileSize, patternTileRect } from './edited-tile';

export const PATTERN_TILE_TOOL = 'pattern-tile';

/** Draws the tile edge of the edited pattern, with handles if the tile tool is active. */
export function paintTileEdgeOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
  const { doc, view, prefs } = editor;
  const layer = patternEditLayer(doc);
  if (!layer) return;
  const rect = patternTileRect(doc, layer);
  const state = editStateWithTileSize(doc, layer);
  const hasHandles = editor.tool?.id === PATTERN_TILE_TOOL;
  const color = prefs.get('patternTileEdgeColor');
  // Only the points are converted to screen space, so line widths and dashes keep their size at
  // any zoom.
  const outline = (points: readonly Point[], style: string, width: number, dash: number[] = []): void => {
    context.strokeStyle = style;
    context.lineWidth = width;
    context.setLineDash(dash);
    context.beginPath();
    for (const point of points) {
      const { x, y } = view.toScreen(rect.x + point.x, rect.y + point.y);
      // After `beginPath`, the first `lineTo` only sets the starting point, so no `moveTo` is
      // needed.
      context.lineTo(x, y);
    }
    context.closePath();
    context.stroke();
  };
  if (state.showSwatchBounds) {
    const { w, h } = tileLattice(state).cell;
    outline(rectCorners({ x: 0, y: 0, w, h }), 'rgba(120, 120, 120, 0.9)', 1, [4, 3]);
  }
  // The active tool needs its edge visible, so it overrides a hidden tile edge.
  if (state.showTileEdge || hasHandles) outline(tileOutline(state), color, 1.5);
  if (!hasHandles) return;
  for (const { x, y } of Object.values(boundingBoxHandles(editor, rect)))
    drawAnchorSquare(context, x, y, color, false, 7);
}
