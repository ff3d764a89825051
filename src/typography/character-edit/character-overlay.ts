import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import type { CharacterBox } from './character-place';

/** The distance of the rotation handle from the box, in screen pixels. */
const CHAR_EDIT_KNOB_DISTANCE = 18;
const COLOR = '#4f80ff';

/** Returns the position of the rotation handle, given the screen positions of the box corners. */
export function knobPosition([topLeft, topRight, bottomRight, bottomLeft]: readonly Point[]): Point {
  const [top, bottom] = [middle(topLeft, topRight), middle(bottomLeft, bottomRight)];
  const [dx, dy] = [top.x - bottom.x, top.y - bottom.y];
  const length = Math.hypot(dx, dy) || 1;
  return {
    x: top.x + (dx / length) * CHAR_EDIT_KNOB_DISTANCE,
    y: top.y + (dy / length) * CHAR_EDIT_KNOB_DISTANCE,
  };
}

/** Outlines a character and returns its corners in screen coordinates. */
export function drawCharacterBox(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  box: CharacterBox,
  color = COLOR,
): Point[] {
  const corners = box.corners.map(({ x, y }) => view.toScreen(x, y));
  context.strokeStyle = color;
  context.lineWidth = 1;
  context.beginPath();
  for (const { x, y } of corners) context.lineTo(x, y);
  context.closePath();
  context.stroke();
  return corners;
}

/** Draws the box of the selected character with its handles, and a dot at its baseline origin. */
export function drawCharacterHandles(
  context: CanvasRenderingContext2D,
  editor: Editor,
  box: CharacterBox,
): void {
  const corners = drawCharacterBox(context, editor, box);
  const [topLeft, topRight] = corners;
  const [top, knob] = [middle(topLeft, topRight), knobPosition(corners)];
  context.beginPath();
  context.moveTo(top.x, top.y);
  context.lineTo(knob.x, knob.y);
  context.stroke();

  context.fillStyle = '#ffffff';
  context.beginPath();
  context.arc(knob.x, knob.y, 4, 0, 2 * Math.PI);
  for (const { x, y } of corners.slice(0, 3)) context.rect(Math.round(x) - 2.5, Math.round(y) - 2.5, 6, 6);
  context.fill();
  context.stroke();

  const origin = editor.view.toScreen(box.matrix[4], box.matrix[5]);
  context.fillStyle = COLOR;
  context.beginPath();
  context.arc(origin.x, origin.y, 3, 0, 2 * Math.PI);
  context.fill();
}

const middle = (a: Point, b: Point): Point => ({ x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 });
