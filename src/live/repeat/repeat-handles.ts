/*
 * Works out which repeat shows handles on the canvas, where they are and which one the pointer is
 * on. `handleRepeat` picks the repeat, `repeatHandles` turns its geometry into screen positions,
 * and `repeatHandleAt` tests the pointer against them and passes a press on to `dragRepeatHandle`.
 * Nothing is stored between calls, so positions follow the current document and view.
 */
import { clamp } from '../../base/numbers';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyLinear, applyMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { reachOf } from '../../editing/gestures/gesture';
import type { App } from '../../shell/app/app';
import type { WidgetHandle } from '../../tools/selection/canvas-widgets';
import { showsWidgets } from '../../tools/widgets/widget-drag';
import { singleLiveGroup } from '../selected-live-groups';
import { dragRepeatHandle } from './drag-repeat-handle';
import { gridLayout, radialGeometry } from './repeat-geometry';
import { isRepeat, type RepeatNode } from './repeat-options';

export type RepeatHandleId =
  'radius' | 'count' | 'span' | 'hspace' | 'vspace' | 'cols' | 'rows' | 'axis-a' | 'axis-b' | 'axis-mid';

/** A handle of a repeat, in screen coordinates. */
export interface RepeatHandle extends Point {
  id: RepeatHandleId;
  /**
   * Also sets the size of the hit area, see `isOnHandle`.
   */
  kind: 'dot' | 'diamond' | 'bar' | 'slider';
  /** The rotation of bars and sliders, in radians. */
  angle: number;
  cursor: string;
  tip: string;
}

/** The distance between the circle and the ring of the span handle, in pixels. */
export const SPAN_RING_OFFSET = 18;

/** The circle of a radial repeat on the screen, which may be stretched to an ellipse. */
export interface RadialRing {
  center: Point;
  /**
   * In pixels, measured on the circle before any stretch.
   */
  radius: number;
  /** The angles of the source and of the end of the span, in radians. */
  start: number;
  /**
   * Less than `start` if the instances run counterclockwise.
   */
  end: number;
  isWhole: boolean;
  /** Returns the screen position for an angle and a distance from the center. */
  at(angle: number, radius: number): Point;
}

/** Returns the repeat whose handles are visible: the selected one, or the one being edited in isolation. */
export function handleRepeat(app: App, editor: Editor): RepeatNode | null {
  if (app.toolId !== 'selection' || !showsWidgets(app, editor)) return null;
  const { doc, isolation } = editor;
  const selected = singleLiveGroup(editor, isRepeat);
  // A locked or hidden selection doesn't end the search: the repeat open in isolation can still be
  // returned.
  if (selected && !doc.isLocked(selected.id) && !doc.isHidden(selected.id)) return selected;
  const isolated = isolation ? doc.get(isolation) : null;
  return isRepeat(isolated) ? isolated : null;
}

/**
 * Angles grow clockwise on an unrotated view. With the sources straight above the center, `start`
 * is -90 degrees; a span of 90 then ends at 0, to the right, or with `ccw` at -180, to the left.
 */
export function radialRing({ doc, view }: Editor, group: RepeatNode): RadialRing {
  const { c, radius, angle, frame } = radialGeometry(doc, group);
  const { span = 360, ccw = false } = group.live;
  const start = (angle * Math.PI) / 180;
  const end = start + ((ccw ? -1 : 1) * clamp(span, 0, 360) * Math.PI) / 180;
  return {
    center: view.toScreen(c.x, c.y),
    radius: radius * view.zoom,
    start,
    end,
    isWhole: span >= 360,
    // `r` is in pixels, but `frame` and `toScreen` work on document coordinates, hence the
    // division by the zoom. At zoom 2, an `r` of 100 is 50 units in the document, which `toScreen`
    // enlarges again. A negative `r` gives the opposite side of the center.
    at(angle, r) {
      const { x, y } = applyLinear(frame, Math.cos(angle) * r, Math.sin(angle) * r);
      return view.toScreen(c.x + x / view.zoom, c.y + y / view.zoom);
    },
  };
}

/**
 * A mode other than radial or grid is treated as a mirror.
 */
export function repeatHandles(editor: Editor, group: RepeatNode): RepeatHandle[] {
  if (group.live.mode === 'radial') return radialHandles(radialRing(editor, group));
  return group.live.mode === 'grid' ? gridHandles(editor, group) : mirrorHandles(editor, group);
}

export function repeatHandleAt(app: App, editor: Editor, event: ToolEvent): WidgetHandle | null {
  const group = handleRepeat(app, editor);
  // Where handles overlap, the last one in the list wins. At radius 0 the radius and count handles
  // coincide, so the count handle is found before the radius handle.
  const hit = group && repeatHandles(editor, group).findLast(handle => isOnHandle(handle, event));
  if (!hit) return null;
  const { id, cursor, tip } = hit;
  return { id: `repeat:${id}`, cursor, tip, begin: press => dragRepeatHandle(editor, group, hit, press) };
}

/**
 * The area is a circle for all kinds, also for the long bars, which get a larger radius instead.
 * `reachOf` adapts that radius to the event.
 */
function isOnHandle({ x, y, kind }: RepeatHandle, event: ToolEvent): boolean {
  const reach = kind === 'bar' || kind === 'slider' ? 11 : 8;
  return Math.hypot(event.sx - x, event.sy - y) <= reachOf(event, reach);
}

/**
 * `at` can be taken out of the ring by the rest pattern because it relies on its enclosing
 * variables and not on `this`.
 */
function radialHandles({ center, radius, start, end, ...ring }: RadialRing): RepeatHandle[] {
  const at = (angle: number, r: number) => {
    const { x, y } = ring.at(angle, r);
    // One pixel further out, the point differs from the center even at radius 0, so the direction
    // stays defined. Going through `ring.at` makes it follow a stretched circle.
    const outward = ring.at(angle, Math.abs(r) + 1);
    return { x, y, angle: Math.atan2(outward.y - center.y, outward.x - center.x) };
  };
  // The count handle sits opposite the sources. The span handle lies on a larger ring, because at
  // 360 degrees its direction is that of the radius handle: with a radius of 100 they are at 100
  // and 118.
  return [
    { ...at(start, radius), id: 'radius', kind: 'dot', cursor: 'move', tip: 'Drag to change the radius' },
    {
      ...at(start, -radius),
      id: 'count',
      kind: 'slider',
      cursor: 'ew-resize',
      tip: 'Drag along the circle to add or remove instances',
    },
    {
      ...at(end, radius + SPAN_RING_OFFSET),
      id: 'span',
      kind: 'diamond',
      cursor: 'grab',
      tip: 'Drag around the circle to change the angle the instances span | Shift: 15° steps',
    },
  ];
}

function gridHandles({ doc, view }: Editor, group: RepeatNode): RepeatHandle[] {
  const layout = gridLayout(doc, group);
  // Without a visible source there is no box to attach handles to.
  if (!layout) return [];
  const { box, frame } = layout;
  // Takes fractions of the box along the grid's own axes, so (1, 0.5) is the middle of the right
  // edge. For 3 columns of 10 units with a spacing of 5, that edge is 2 * 15 + 10 = 40 units from
  // the left.
  const at = (u: number, v: number) => {
    const { x, y } = applyMatrix(frame, box.x + u * box.w, box.y + v * box.h);
    return view.toScreen(x, y);
  };
  const [left, right] = [at(0, 0), at(1, 0)];
  // Measured between screen points, so it includes any rotation of the grid. The column bar adds a
  // quarter turn to run along its edge.
  const angle = Math.atan2(right.y - left.y, right.x - left.x);
  const [ew, ns] = ['ew-resize', 'ns-resize'];
  return [
    {
      ...at(0.5, 0),
      id: 'hspace',
      kind: 'dot',
      angle,
      cursor: ew,
      tip: 'Drag to change the horizontal spacing',
    },
    {
      ...at(0, 0.5),
      id: 'vspace',
      kind: 'dot',
      angle,
      cursor: ns,
      tip: 'Drag to change the vertical spacing',
    },
    {
      ...at(1, 0.5),
      id: 'cols',
      kind: 'bar',
      angle: angle + Math.PI / 2,
      cursor: ew,
      tip: 'Drag to add or remove columns',
    },
    { ...at(0.5, 1), id: 'rows', kind: 'bar', angle, cursor: ns, tip: 'Drag to add or remove rows' },
  ];
}

function mirrorHandles({ view }: Editor, { live }: RepeatNode): RepeatHandle[] {
  const a = view.toScreen(live.x1 ?? 0, live.y1 ?? 0);
  const b = view.toScreen(live.x2 ?? 0, live.y2 ?? 0);
  const end = {
    kind: 'dot',
    angle: 0,
    cursor: 'grab',
    tip: 'Drag to turn the mirror axis | Shift: 15° steps',
  } as const;
  // The middle handle comes last, so it wins in `repeatHandleAt` when the axis is so short that
  // the handles overlap.
  return [
    { ...a, id: 'axis-a', ...end },
    { ...b, id: 'axis-b', ...end },
    {
      x: (a.x + b.x) / 2,
      y: (a.y + b.y) / 2,
      id: 'axis-mid',
      kind: 'diamond',
      angle: 0,
      cursor: 'move',
      tip: 'Drag to move the mirror axis | Shift: across the axis only',
    },
  ];
}
