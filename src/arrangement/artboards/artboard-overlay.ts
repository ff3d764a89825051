import { rectCorners } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { Point, Rect } from '../../core/geometry/types';
import { drawFrameHandles } from '../../core/render/bounding-box';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { polygon } from '../../core/render/selection-outlines';

const DASH = [4, 3];

/** Draws the outline of a rectangle in document coordinates, one screen pixel wide. */
export function outlineRect(
  context: CanvasRenderingContext2D,
  editor: Editor,
  rect: Rect,
  color: string,
  dashed: boolean,
): void {
  context.strokeStyle = color;
  context.lineWidth = 1;
  context.setLineDash(dashed ? DASH : []);
  context.beginPath();
  polygon(context, cornersOnScreen(editor, rect));
  context.stroke();
  context.setLineDash([]);
}

/** Outlines all artboards and draws handles on the active one. */
export function drawArtboardFrames(
  context: CanvasRenderingContext2D,
  editor: Editor,
  { selection }: ThemeColors,
): void {
  const active = editor.activeArtboard;
  context.save();
  context.strokeStyle = selection;
  context.lineWidth = 1;
  context.globalAlpha = 0.55;
  context.beginPath();
  for (const [i, board] of editor.doc.artboards.entries())
    if (i !== active) polygon(context, cornersOnScreen(editor, board));
  context.stroke();
  context.globalAlpha = 1;
  const board = editor.doc.artboards[active];
  outlineRect(context, editor, board, selection, true);
  drawFrameHandles(context, editor, board);
  context.restore();
}

/** Returns the corners at half pixels, where vertical and horizontal lines are sharp. */
function cornersOnScreen({ view }: Editor, rect: Rect): Point[] {
  return rectCorners(rect).map(corner => {
    const { x, y } = view.toScreen(corner.x, corner.y);
    return { x: Math.round(x) + 0.5, y: Math.round(y) + 0.5 };
  });
}
