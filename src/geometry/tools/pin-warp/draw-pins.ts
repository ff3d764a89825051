/*
 * Draws the overlay of a pin warp: a faint grid bent by the current deformation, and the pins on
 * top. Positions are computed in document coordinates and converted to the screen last, so line
 * widths and pin sizes don't change with the zoom.
 */
import type { Editor } from '../../../core/editor/editor';
import type { PinWarp } from './pin-warp';
import { deformPoints } from './rigid-deformation';

const BLUE = '#4f80ff';
/**
 * Radius in screen pixels. The tool's hit test uses it too, so the drawn ring and the one that can
 * be grabbed coincide.
 */
export const RING = 16;
const DOT = 5;

/** The number of grid lines in each direction, and of points on each line. */
const LINES = 9;
/**
 * Each line has 24 straight pieces, enough to look curved when bent.
 */
const POINTS = 25;

/** Draws the deformed grid with its pins. */
export function drawPins(context: CanvasRenderingContext2D, editor: Editor, warp: PinWarp): void {
  context.save();
  drawLattice(context, editor, warp);
  warp.pins.forEach(({ q, angle }, i) => {
    const { x, y } = editor.view.toScreen(q.x, q.y);
    const isSelected = warp.selected.has(i);
    const [fill, line] = isSelected ? [BLUE, '#ffffff'] : ['#ffffff', BLUE];
    if (isSelected) {
      // The pin's angle is in radians and the view's rotation in degrees. With an angle of 0 and a
      // view turned by 90 degrees, the hand points straight down.
      const direction = angle + (editor.view.rotation * Math.PI) / 180;
      context.strokeStyle = BLUE;
      context.lineWidth = 1.5;
      context.setLineDash([3, 3]);
      circle(context, x, y, RING);
      context.stroke();
      // The dashes have to end here, or the hand and the dots would be dashed as well.
      context.setLineDash([]);
      context.beginPath();
      context.moveTo(x, y);
      context.lineTo(x + RING * Math.cos(direction), y + RING * Math.sin(direction));
      context.stroke();
    }
    context.fillStyle = fill;
    context.strokeStyle = line;
    context.lineWidth = 1.5;
    circle(context, x, y, DOT);
    context.fill();
    context.stroke();
    context.fillStyle = line;
    circle(context, x, y, 1.5);
    context.fill();
  });
  context.restore();
}

function drawLattice(context: CanvasRenderingContext2D, { view }: Editor, warp: PinWarp): void {
  const { x, y, w, h } = warp.bounds;
  // Holds x and y in turn, first for the lines of constant x, then for those of constant y: 450
  // points in all.
  const flat: number[] = [];
  for (let line = 0; line < LINES; line++)
    for (let i = 0; i < POINTS; i++) flat.push(x + (w * line) / (LINES - 1), y + (h * i) / (POINTS - 1));
  for (let line = 0; line < LINES; line++)
    for (let i = 0; i < POINTS; i++) flat.push(x + (w * i) / (POINTS - 1), y + (h * line) / (LINES - 1));
  const bent = deformPoints(warp.constraints, Float64Array.from(flat));
  context.beginPath();
  for (let k = 0; k < bent.length; k += 2) {
    const at = view.toScreen(bent[k], bent[k + 1]);
    // Every 25th point begins a new line. At k = 50, for example, the point index is 25, so the
    // pen moves without drawing.
    if ((k / 2) % POINTS) context.lineTo(at.x, at.y);
    else context.moveTo(at.x, at.y);
  }
  context.strokeStyle = 'rgba(79, 128, 255, 0.35)';
  context.lineWidth = 1;
  context.stroke();
}

function circle(context: CanvasRenderingContext2D, x: number, y: number, radius: number): void {
  // Starts a new path, so the previous one has to be filled or stroked before this call.
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
}
