import { roundTo } from '../../base/numbers';
import { collectSubtree, transformSubtreePaints } from '../../core/bounds/transform-nodes';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyLinear, applyMatrix, invertMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Gesture } from '../../editing/gestures/gesture';
import { dragWidget, selectBeneath, type WidgetStep } from '../../tools/widgets/widget-drag';
import { cellCount, type GridLayout, gridLayout, instanceCount, radialGeometry } from './repeat-geometry';
import type { RepeatHandle, RepeatHandleId } from './repeat-handles';
import { axisAngleOf, axisThrough } from './repeat-operations';
import type { RepeatNode, RepeatRecord } from './repeat-options';

const UNDO_TEXTS: Record<RepeatHandleId, string> = {
  radius: 'Repeat Radius',
  count: 'Repeat Instances',
  span: 'Repeat Span',
  hspace: 'Repeat Spacing',
  vspace: 'Repeat Spacing',
  cols: 'Repeat Columns',
  rows: 'Repeat Rows',
  'axis-a': 'Mirror Axis',
  'axis-b': 'Mirror Axis',
  'axis-mid': 'Mirror Axis',
};

/** The drag distance that adds one instance, in screen pixels. */
const INSTANCE_STEP = 10;
const ANGLE_STEP = 15;

/** Returns the feedback text and the changed fields for a pointer position. */
type Follow = (event: ToolEvent) => readonly [text: string, change: Partial<RepeatRecord>];

/** Starts the drag of a repeat handle. Each move is computed from the repeat at the start of the drag. */
export function dragRepeatHandle(
  editor: Editor,
  group: RepeatNode,
  handle: RepeatHandle,
  press: ToolEvent,
): Gesture {
  const { id } = handle;
  const label = UNDO_TEXTS[id];
  const click = selectBeneath(editor);
  if (id === 'radius') return dragWidget(editor, { label, click, follow: followRadius(editor, group) });
  const follow = followerOf(editor, group, handle, press);
  return dragWidget(editor, {
    label,
    click,
    follow(event) {
      const [text, change] = follow(event);
      return { text, change: () => editor.doc.update(group.id, { live: { ...group.live, ...change } }) };
    },
  });
}

function followerOf(
  editor: Editor,
  group: RepeatNode,
  { id, angle }: RepeatHandle,
  press: ToolEvent,
): Follow {
  switch (id) {
    case 'count':
      return followCount(group.live, angle, press);
    case 'span':
      return followSpan(editor, group);
    case 'axis-a':
    case 'axis-b':
      return followAxisEnd(group.live, id === 'axis-b' ? 1 : -1);
    case 'axis-mid':
      return followAxis(editor, group.live, press);
    default: {
      const layout = gridLayout(editor.doc, group)!;
      const isAcross = id === 'hspace' || id === 'cols';
      return id === 'cols' || id === 'rows'
        ? followCells(layout, isAcross)
        : followSpacing(editor, layout, isAcross, press);
    }
  }
}

/** Moves the sources toward or away from the center. */
function followRadius(editor: Editor, group: RepeatNode): (event: ToolEvent) => WidgetStep {
  const { doc } = editor;
  const { c, src, radius } = radialGeometry(doc, group);
  const distance = Math.hypot(src.x - c.x, src.y - c.y);
  const [ux, uy] = distance <= 1e-9 ? [0, -1] : [(src.x - c.x) / distance, (src.y - c.y) / distance];
  const sources = collectSubtree(doc, group.children);
  return event => {
    const wanted = Math.max(0, (event.x - c.x) * ux + (event.y - c.y) * uy);
    const further = wanted - distance;
    return {
      text: `Radius: ${formatDocLength(editor, distance ? (wanted * radius) / distance : wanted)}`,
      change: () => transformSubtreePaints(doc, sources, translateMatrix(ux * further, uy * further)),
    };
  };
}

/** Dragging to the right adds instances; so does dragging down where the circle is vertical. */
function followCount({ count }: RepeatRecord, angle: number, press: ToolEvent): Follow {
  let [dx, dy] = [Math.sin(angle), -Math.cos(angle)];
  if (dx < -1e-6 || (Math.abs(dx) <= 1e-6 && dy < 0)) [dx, dy] = [-dx, -dy];
  const before = count || 1;
  return event => {
    const way = (event.sx - press.sx) * dx + (event.sy - press.sy) * dy;
    const wanted = Math.max(1, Math.round(before + way / INSTANCE_STEP));
    return [`Instances: ${instanceCount(wanted)}`, { count: instanceCount(wanted) }];
  };
}

function followSpan({ doc }: Editor, group: RepeatNode): Follow {
  const { c, angle, frame } = radialGeometry(doc, group);
  const inverse = invertMatrix(frame);
  const direction = group.live.ccw ? -1 : 1;
  return event => {
    const { x, y } = applyLinear(inverse, event.x - c.x, event.y - c.y);
    const pointer = (Math.atan2(y, x) * 180) / Math.PI;
    let span = ((((pointer - angle) * direction) % 360) + 360) % 360;
    if (event.shift) span = inSteps(span);
    // Close to the source, snap to the full circle.
    if (span < 1 || span > 355) span = 360;
    return [`Span: ${roundTo(span, 1)}°`, { span }];
  };
}

/** The handle is in the middle of the grid's edge, so it moves by half the total change of the gaps. */
function followSpacing(editor: Editor, layout: GridLayout, isAcross: boolean, press: ToolEvent): Follow {
  const { tile, options, cols, rows, inverse } = layout;
  const [count, size] = isAcross ? [cols, tile.w] : [rows, tile.h];
  const key = isAcross ? 'hSpacing' : 'vSpacing';
  const along = ({ x, y }: ToolEvent) => applyMatrix(inverse, x, y)[isAcross ? 'x' : 'y'];
  const start = along(press);
  return event => {
    const way = along(event) - start;
    const spacing = Math.max(0.5 - size, options[key] + (count > 1 ? (2 * way) / (count - 1) : way));
    const name = isAcross ? 'Horizontal' : 'Vertical';
    return [`${name} spacing: ${formatDocLength(editor, spacing)}`, { [key]: spacing }];
  };
}

function followCells({ box, tile, cellW, cellH, inverse }: GridLayout, isAcross: boolean): Follow {
  return ({ x, y }) => {
    const place = applyMatrix(inverse, x, y);
    const cells = isAcross ? (place.x - box.x - tile.w) / cellW : (place.y - box.y - tile.h) / cellH;
    const count = cellCount(Math.max(1, Math.round(cells + 1)));
    return isAcross ? [`Columns: ${count}`, { cols: count }] : [`Rows: ${count}`, { rows: count }];
  };
}

/** Rotates the axis around its midpoint. */
function followAxisEnd({ x1 = 0, y1 = 0, x2 = 0, y2 = 0 }: RepeatRecord, side: 1 | -1): Follow {
  const [mx, my] = [(x1 + x2) / 2, (y1 + y2) / 2];
  const half = Math.hypot(x2 - x1, y2 - y1) / 2;
  return event => {
    let direction = Math.atan2(side * (event.y - my), side * (event.x - mx));
    if (event.shift) direction = (inSteps((direction * 180) / Math.PI) * Math.PI) / 180;
    return [`Axis: ${roundTo(axisAngleOf(direction), 1)}°`, axisThrough(mx, my, half, direction)];
  };
}

function followAxis(
  editor: Editor,
  { x1 = 0, y1 = 0, x2 = 0, y2 = 0 }: RepeatRecord,
  press: ToolEvent,
): Follow {
  const length = Math.hypot(x2 - x1, y2 - y1) || 1;
  const [nx, ny] = [(y1 - y2) / length, (x2 - x1) / length];
  return event => {
    let [dx, dy] = [event.x - press.x, event.y - press.y];
    if (event.shift) {
      const across = dx * nx + dy * ny;
      [dx, dy] = [across * nx, across * ny];
    }
    const text = `dX: ${formatDocLength(editor, dx)}\ndY: ${formatDocLength(editor, dy)}`;
    return [text, { x1: x1 + dx, y1: y1 + dy, x2: x2 + dx, y2: y2 + dy }];
  };
}

function inSteps(degrees: number): number {
  return Math.round(degrees / ANGLE_STEP) * ANGLE_STEP;
}
