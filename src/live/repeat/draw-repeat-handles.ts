import type { Editor } from '../../core/editor/editor';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import {
  handleRepeat,
  type RepeatHandle,
  radialRing,
  repeatHandles,
  SPAN_RING_OFFSET,
} from './repeat-handles';

const HANDLE_RADIUS = 5;
const HOVERED_RADIUS = 6.5;
const BAR = 18;
const SLIDER = 22;
/** The number of line segments of a circle. */
const RING_PIECES = 180;

/** Draws the circle or axis of the selected repeat, and its handles. */
export function paintRepeatOverlay(
  app: App,
  context: CanvasRenderingContext2D,
  editor: Editor,
  colors: ThemeColors,
): void {
  const group = handleRepeat(app, editor);
  if (!group) return;
  const color = colors.selection || '#4f80ff';
  context.save();
  context.strokeStyle = color;
  context.lineWidth = 1;
  const handles = repeatHandles(editor, group);
  if (group.live.mode === 'radial') drawRing(context, editor, group);
  else if (group.live.mode === 'mirror') {
    context.beginPath();
    for (const { x, y } of handles.slice(0, 2)) context.lineTo(x, y);
    context.stroke();
  }
  for (const handle of handles)
    drawRepeatHandle(context, handle, color, editor.widgetHover === `repeat:${handle.id}`);
  context.restore();
}

function drawRing(context: CanvasRenderingContext2D, ...repeat: Parameters<typeof radialRing>): void {
  const { center, radius, start, end, isWhole, at } = radialRing(...repeat);
  const { x, y } = center;
  const arc = (r: number, from: number, to: number): void => {
    for (let i = 0; i <= RING_PIECES; i++) {
      const place = at(from + ((to - from) * i) / RING_PIECES, r);
      context.lineTo(place.x, place.y);
    }
  };
  context.setLineDash([4, 3]);
  context.beginPath();
  arc(radius, 0, 2 * Math.PI);
  context.stroke();
  context.setLineDash([]);
  context.globalAlpha = 0.7;
  context.beginPath();
  if (isWhole) arc(radius + SPAN_RING_OFFSET, 0, 2 * Math.PI);
  else arc(radius + SPAN_RING_OFFSET, start, end);
  context.stroke();
  context.globalAlpha = 1;
  context.beginPath();
  context.moveTo(x - 4, y);
  context.lineTo(x + 4, y);
  context.moveTo(x, y - 4);
  context.lineTo(x, y + 4);
  context.stroke();
}

function drawRepeatHandle(
  context: CanvasRenderingContext2D,
  { x, y, kind, angle }: RepeatHandle,
  color: string,
  isHovered: boolean,
): void {
  const size = isHovered ? HOVERED_RADIUS : HANDLE_RADIUS;
  context.save();
  context.translate(Math.round(x) + 0.5, Math.round(y) + 0.5);
  context.fillStyle = isHovered ? color : '#ffffff';
  context.lineWidth = 1.5;
  context.beginPath();
  if (kind === 'dot') context.arc(0, 0, size, 0, 2 * Math.PI);
  else if (kind === 'diamond') {
    context.moveTo(0, -size - 1);
    context.lineTo(size + 1, 0);
    context.lineTo(0, size + 1);
    context.lineTo(-size - 1, 0);
    context.closePath();
  } else {
    // Sliders are parallel to the circle.
    context.rotate(kind === 'slider' ? angle + Math.PI / 2 : angle);
    const length = kind === 'slider' ? SLIDER : BAR;
    context.roundRect(-length / 2, -3.5, length, 7, 3.5);
  }
  context.fill();
  context.stroke();
  if (kind === 'slider') {
    context.strokeStyle = isHovered ? '#ffffff' : color;
    context.lineWidth = 1;
    context.beginPath();
    for (const at of [-3, 0, 3]) {
      context.moveTo(at, -2);
      context.lineTo(at, 2);
    }
    context.stroke();
  }
  context.restore();
}
