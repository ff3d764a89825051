import { frameMatrix, rectCenter, toFramePoint } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyLinear, rotateMatrix, scaleMatrix } from '../../core/geometry/matrix';
import type { Frame, Matrix, Point } from '../../core/geometry/types';
import { boundingBoxHandles, type HandleName, hasSideHandles } from '../../core/render/bounding-box';
import { reachOf } from './gesture';

type Corner = 'nw' | 'ne' | 'se' | 'sw';

/** A draggable part of the selection frame: a handle, or the rotation zone outside a corner. */
export type FramePart = HandleName | `rotate-${Corner}`;

const HANDLES: readonly HandleName[] = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'];
const CORNERS: readonly Corner[] = ['nw', 'ne', 'se', 'sw'];

/**
 * Distances from the center of a handle, in screen pixels: to its edge, and to the end of the rotation zone.
 */
const REACHES = { handle: 5, turn: 18 };

/** Radius around the center of the frame in which no handle can be hit, in screen pixels. */
const MIDDLE = 2;

/** A side scaled to zero could never be enlarged again. */
const LEAST_FACTOR = 0.001;

/** Returns the part of the selection frame under the pointer. */
export function framePartAt(
  editor: Editor,
  frame: Frame,
  event: Pick<ToolEvent, 'sx' | 'sy' | 'pointerType'>,
  reaches = REACHES,
): FramePart | null {
  const { sx, sy } = event;
  // In the middle of a small object, a finger hits the object and not its handles.
  const room = (Math.min(frame.w, frame.h) * editor.view.zoom) / 4;
  const reach = Math.max(reaches.handle, Math.min(reachOf(event, reaches.handle), room));
  const handles = boundingBoxHandles(editor, frame);
  const sides = hasSideHandles(editor, frame);
  const center = { x: (handles.nw.x + handles.se.x) / 2, y: (handles.nw.y + handles.se.y) / 2 };
  const fromCenter = Math.hypot(sx - center.x, sy - center.y);
  for (const name of HANDLES) {
    const { x, y } = handles[name];
    if (!sides && name.length === 1) continue;
    if (Math.abs(sx - x) > reach || Math.abs(sy - y) > reach) continue;
    // The handles of a small object overlap its center, which is needed for moving it.
    if (fromCenter > Math.max(MIDDLE, Math.hypot(sx - x, sy - y))) return name;
  }
  for (const name of CORNERS) {
    const { x, y } = handles[name];
    const distance = Math.hypot(sx - x, sy - y);
    const outside = fromCenter > Math.hypot(x - center.x, y - center.y);
    if (outside && distance > reach && distance < reach + reaches.turn - reaches.handle)
      return `rotate-${name}`;
  }
  return null;
}

const RESIZE_CURSORS = ['ew-resize', 'nwse-resize', 'ns-resize', 'nesw-resize'];

/** Returns the resize cursor for a handle, with the rotation of frame and view taken into account. */
export function resizeCursorFor(
  { view }: Editor,
  { angle }: Pick<Frame, 'angle'>,
  handle: HandleName,
): string {
  const { x, y } = handleDirection(handle);
  const onScreen = applyLinear(rotateMatrix(angle + view.rotation), x, y);
  const eighths = Math.round(Math.atan2(onScreen.y, onScreen.x) / (Math.PI / 4));
  return RESIZE_CURSORS[(eighths + 8) % 4];
}

/** Returns the position of a handle relative to the center of the frame: −1, 0 or 1 on each axis. */
function handleDirection(handle: HandleName): Point {
  const along = (plus: string, minus: string) =>
    handle.includes(plus) ? 1 : handle.includes(minus) ? -1 : 0;
  return { x: along('e', 'w'), y: along('s', 'n') };
}

/** The result of dragging a handle: the matrix and the new size of the frame. */
export interface FrameScaling {
  matrix: Matrix;
  w: number;
  h: number;
}

/**
 * Scales a frame along its own axes so that a handle follows the pointer. The opposite handle stays in place,
 * or the center with `fromCenter`.
 */
export function scaleFrameTo(
  frame: Frame,
  handle: HandleName,
  pointer: Point,
  { fromCenter = false, proportional = false },
): FrameScaling {
  const side = handleDirection(handle);
  const at = toFramePoint(frame, pointer.x, pointer.y);
  const middle = rectCenter(frame);
  const hold = fromCenter ? 0 : 0.5;
  const fixed = { x: middle.x - side.x * hold * frame.w, y: middle.y - side.y * hold * frame.h };
  const factor = (axis: 'x' | 'y', size: number) => {
    const span = side[axis] * (fromCenter ? size / 2 : size);
    return Math.abs(span) > 1e-9 ? (at[axis] - fixed[axis]) / span : null;
  };
  const [fx, fy] = [factor('x', frame.w), factor('y', frame.h)];
  let sx = fx ?? 1;
  let sy = fy ?? 1;
  if (proportional) {
    // An axis that the handle doesn't scale, or on which the frame has no size, follows the other axis.
    const size = Math.max(Math.abs(fx ?? fy ?? 1), Math.abs(fy ?? fx ?? 1));
    sx = withSign(size, sx);
    sy = withSign(size, sy);
  }
  sx = notNothing(sx);
  sy = notNothing(sy);
  return {
    matrix: frameMatrix(frame, scaleMatrix(sx, sy, fixed.x, fixed.y)),
    w: Math.abs(sx) * frame.w,
    h: Math.abs(sy) * frame.h,
  };
}

const withSign = (magnitude: number, of: number) => (of < 0 ? -magnitude : magnitude);

const notNothing = (factor: number) =>
  Math.abs(factor) < LEAST_FACTOR ? withSign(LEAST_FACTOR, factor) : factor;
