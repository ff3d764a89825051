import type { Editor } from '../../../core/editor/editor';
import type { Point, Rect } from '../../../core/geometry/types';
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
  const outline = (points: readonly Point[], style: string, width: number, dash: number[] = []): void => {
    context.strokeStyle = style;
    context.lineWidth = width;
    context.setLineDash(dash);
    context.beginPath();
    for (const point of points) {
      const { x, y } = view.toScreen(rect.x + point.x, rect.y + point.y);
      context.lineTo(x, y);
    }
    context.closePath();
    context.stroke();
  };
  if (state.showSwatchBounds) {
    const { w, h } = tileLattice(state).cell;
    const corners = [
      { x: 0, y: 0 },
      { x: w, y: 0 },
      { x: w, y: h },
      { x: 0, y: h },
    ];
    outline(corners, 'rgba(120, 120, 120, 0.9)', 1, [4, 3]);
  }
  if (state.showTileEdge || hasHandles) outline(tileOutline(state), color, 1.5);
  if (!hasHandles) return;
  for (const { x, y } of handlePlaces(rect)) {
    const at = view.toScreen(x, y);
    drawAnchorSquare(context, at.x, at.y, color, false, 7);
  }
}

/** Returns the corners and edge midpoints, clockwise from the top left. */
function handlePlaces({ x, y, w, h }: Rect): Point[] {
  return [
    [0, 0],
    [0.5, 0],
    [1, 0],
    [1, 0.5],
    [1, 1],
    [0.5, 1],
    [0, 1],
    [0, 0.5],
  ].map(([u, v]) => ({ x: x + u! * w, y: y + v! * h }));
}
