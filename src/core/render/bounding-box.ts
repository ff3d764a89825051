import { fromFramePoint } from '../bounds/rects';
import type { Editor } from '../editor/editor';
import type { Frame, Point, Rect } from '../geometry/types';
import { polygon } from './selection-outlines';

export type HandleName = 'nw' | 'n' | 'ne' | 'e' | 'se' | 's' | 'sw' | 'w';

/** A handle of a selection frame: `x` and `y` on screen, `dx` and `dy` in the document. */
export interface FrameHandle extends Point {
  dx: number;
  dy: number;
}

/** Positions of the handles as fractions of the frame's width and height. */
const PLACES: readonly (readonly [HandleName, number, number])[] = [
  ['nw', 0, 0],
  ['n', 0.5, 0],
  ['ne', 1, 0],
  ['e', 1, 0.5],
  ['se', 1, 1],
  ['s', 0.5, 1],
  ['sw', 0, 1],
  ['w', 0, 0.5],
];

/** In frames smaller than this on screen, side handles would cover the corner handles. */
const LEAST_SIDE = 16;

/** Whether a frame is large enough on screen to show side handles. */
export function hasSideHandles({ view }: Pick<Editor, 'view'>, frame: Rect): boolean {
  return Math.min(frame.w, frame.h) * view.zoom >= LEAST_SIDE;
}

export function boundingBoxHandles(
  editor: Pick<Editor, 'view'>,
  frame: Rect & Partial<Frame>,
): Record<HandleName, FrameHandle> {
  const handles = PLACES.map(([name, u, v]) => {
    const at = fromFramePoint(frame, frame.x + u * frame.w, frame.y + v * frame.h);
    return [name, { ...editor.view.toScreen(at.x, at.y), dx: at.x, dy: at.y }];
  });
  return Object.fromEntries(handles);
}

export function drawBoundingBox(
  context: CanvasRenderingContext2D,
  editor: Pick<Editor, 'view'>,
  frame: Rect & Partial<Frame>,
  color: string,
): void {
  const handles = boundingBoxHandles(editor, frame);
  context.strokeStyle = color;
  context.lineWidth = 1;
  context.setLineDash([]);
  context.beginPath();
  polygon(context, [handles.nw, handles.ne, handles.se, handles.sw]);
  context.stroke();
  drawFrameHandles(context, editor, frame);
}

/** Draws the handles of a frame in the context's stroke color. */
export function drawFrameHandles(
  context: CanvasRenderingContext2D,
  editor: Pick<Editor, 'view'>,
  frame: Rect & Partial<Frame>,
): void {
  const handles = boundingBoxHandles(editor, frame);
  const sides = hasSideHandles(editor, frame);
  context.fillStyle = '#ffffff';
  context.beginPath();
  for (const [name] of PLACES) {
    if (!sides && name.length === 1) continue;
    const { x, y } = handles[name];
    context.rect(Math.round(x - 3.5) + 0.5, Math.round(y - 3.5) + 0.5, 6, 6);
  }
  context.fill();
  context.stroke();
}
