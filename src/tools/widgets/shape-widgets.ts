import { clamp, roundTo, wholeTurn } from '../../base/numbers';
import type { PathNode } from '../../core/document/node';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyMatrix, cosDegrees, rotateMatrix, sinDegrees } from '../../core/geometry/matrix';
import { isPieShape } from '../../core/geometry/shapes';
import type { EllipseShape, LiveShape, Point, PolygonShape } from '../../core/geometry/types';
import type { Gesture } from '../../editing/gestures/gesture';
import type { App } from '../../shell/app/app';
import { type ShapedPath, updateLiveShape } from '../properties/live-shape-edit';
import type { WidgetHandle } from '../selection/canvas-widgets';
import { dragWidget, isOnWidget, showsWidgets, WIDGET_COLOR } from './widget-drag';

declare module '../../core/editor/view-options' {
  interface ViewOptions {
    /** Shows the widgets of ellipses and polygons. Defaults to true. */
    shapeWidgets?: boolean;
  }
}

/** Distance of the widgets from the shape, in screen pixels. */
const SHAPE_WIDGET_OFFSET = 12;
const RADIUS = 4.5;
const TICK = 7.5;
/** Distance from the center of a diamond to its corners, in screen pixels. */
const DIAMOND = 5.5;
/** Minimum size of ellipses and minimum radius of polygons with widgets, in screen pixels. */
const LEAST_ELLIPSE = 16;
const LEAST_RADIUS = 12;

const POLYGON_WIDGET_MIN_SIDES = 3;
const POLYGON_WIDGET_MAX_SIDES = 20;
/** Pointer movement that adds or removes a side, in screen pixels. */
const SIDE_STEP = 10;
const PIE_STEP = 15;

type PieEnd = 'start' | 'end';

interface ShapeWidget {
  id: string;
  /** In screen pixels. */
  place: Point;
  center: Point;
  pie?: PieEnd;
}

/**
 * Returns the selected live shape if it has the given kind, is the only selected object and the Selection
 * tool is active.
 */
function shapeWidgetTarget<Kind extends LiveShape['kind']>(
  { editor, toolId }: App,
  kind: Kind,
): ShapedPath<Extract<LiveShape, { kind: Kind }>> | null {
  if (!editor || toolId !== 'selection' || editor.selection.size !== 1) return null;
  if (editor.viewOptions.shapeWidgets === false) return null;
  const [id] = editor.selection;
  const node = editor.doc.get(id);
  if (node?.type !== 'path' || node.shape?.kind !== kind) return null;
  return editor.doc.isLocked(node.id) || editor.doc.isHidden(node.id) ? null : (node as never);
}

/** Returns the pie or sides handle under the pointer. */
export function shapeHandleAt(app: App, editor: Editor, event: ToolEvent): WidgetHandle | null {
  const widget = widgetsOf(app, editor).findLast(({ place }) => isOnWidget(editor, event, place.x, place.y));
  if (!widget) return null;
  const { id, pie } = widget;
  if (!pie) {
    const tip = 'Drag up for more sides, down for fewer';
    return { id, tip, cursor: 'ns-resize', begin: press => dragSides(app, editor, press) };
  }
  return {
    id,
    cursor: 'pointer',
    tip: 'Drag to open a pie | Option turns it | Double-click for exact angles',
    begin: press => dragPie(app, editor, press, pie),
    doubleClick: () => void pieAnglesDialog(app),
  };
}

export function drawShapeWidgets(app: App, context: CanvasRenderingContext2D, editor: Editor): void {
  context.strokeStyle = WIDGET_COLOR;
  context.fillStyle = '#ffffff';
  for (const { id, place, center, pie } of widgetsOf(app, editor)) {
    const { x, y } = place;
    const isHovered = editor.widgetHover === id;
    context.lineWidth = 1;
    context.beginPath();
    if (pie) {
      const inwards = towards(place, center);
      context.moveTo(x, y);
      context.lineTo(x + inwards.x * TICK, y + inwards.y * TICK);
      context.stroke();
      if (isHovered && isPieShape(shapeWidgetTarget(app, 'ellipse')?.shape)) {
        context.setLineDash([3, 3]);
        context.beginPath();
        context.moveTo(center.x, center.y);
        context.lineTo(x, y);
        context.stroke();
        context.setLineDash([]);
      }
      context.beginPath();
      context.arc(x, y, RADIUS, 0, 2 * Math.PI);
    } else {
      for (const [dx, dy] of [
        [0, -1],
        [1, 0],
        [0, 1],
        [-1, 0],
      ])
        context.lineTo(x + dx * DIAMOND, y + dy * DIAMOND);
      context.closePath();
    }
    context.lineWidth = isHovered ? 2 : 1;
    context.fill();
    context.stroke();
  }
}

/** Asks for both angles of the selected pie. Equal angles restore the full ellipse. */
async function pieAnglesDialog(app: App): Promise<void> {
  const target = shapeWidgetTarget(app, 'ellipse');
  const { editor } = app;
  if (!editor || !target) return;
  const preview = new PreviewTransaction(editor.doc, 'Pie Angle');
  const show = ({ pieStart, pieEnd }: Required<PieAngles>) =>
    preview.show(() =>
      updateLiveShape(editor.doc, target.id, { pieStart: wholeTurn(pieStart), pieEnd: wholeTurn(pieEnd) }),
    );
  const { pieStart, pieEnd } = pieAngles(target.shape);
  const values = await app.dialogs.form<PieAngles>({
    title: 'Pie Angles',
    fields: [
      { key: 'pieStart', label: 'Pie Start Angle', type: 'angle', value: pieStart },
      { key: 'pieEnd', label: 'Pie End Angle', type: 'angle', value: pieEnd },
    ],
    onChange: show,
  });
  if (values) {
    show(values);
    preview.commit();
  }
  preview.dispose();
}

/**
 * Moves one end of a pie, or rotates the whole pie with Alt. Turns a full ellipse into a pie that starts or
 * ends at 0 degrees.
 */
function dragPie(app: App, editor: Editor, press: ToolEvent, end: PieEnd): Gesture {
  const { id, shape } = shapeWidgetTarget(app, 'ellipse')!;
  const { pieStart, pieEnd } = pieAngles(shape);
  const from = angleAround(shape, press);
  return dragWidget(editor, {
    label: 'Pie Angle',
    follow: event => {
      const exact = angleAround(shape, event);
      const angle = event.shift ? wholeTurn(Math.round(exact / PIE_STEP) * PIE_STEP) : exact;
      const turned = angle - from;
      const angles = event.alt
        ? { pieStart: wholeTurn(pieStart + turned), pieEnd: wholeTurn(pieEnd + turned) }
        : { pieStart, pieEnd, [end === 'start' ? 'pieStart' : 'pieEnd']: angle };
      const sweep = wholeTurn(angles.pieEnd - angles.pieStart) || 360;
      const [start, stop, open] = [angles.pieStart, angles.pieEnd, sweep].map(value => roundTo(value, 1));
      const text = `Start: ${start}°\nEnd: ${stop}°\nSweep: ${open}°`;
      return { text, change: () => updateLiveShape(editor.doc, id, angles) };
    },
  });
}

/** Changes the number of sides of a polygon: dragging up adds sides, dragging down removes them. */
function dragSides(app: App, editor: Editor, press: ToolEvent): Gesture {
  const { id, shape } = shapeWidgetTarget(app, 'polygon')!;
  const before = Math.round(shape.sides);
  let sides = before;
  return dragWidget(editor, {
    label: 'Polygon Sides',
    follow: event => {
      const wanted = before + Math.round((press.sy - event.sy) / SIDE_STEP);
      const most = Math.max(POLYGON_WIDGET_MAX_SIDES, before);
      const next = clamp(wanted, POLYGON_WIDGET_MIN_SIDES, most);
      if (next === before && sides === before) return null;
      sides = next;
      return { text: `Sides: ${sides}`, change: () => updateLiveShape(editor.doc, id, { sides }) };
    },
  });
}

function widgetsOf(app: App, editor: Editor): ShapeWidget[] {
  if (!showsWidgets(app, editor)) return [];
  const ellipse = shapeWidgetTarget(app, 'ellipse');
  if (ellipse) return pieWidgets(editor, ellipse.id, ellipse.shape);
  const polygon = shapeWidgetTarget(app, 'polygon');
  return polygon ? sidesWidget(editor, polygon, polygon.shape) : [];
}

function pieWidgets(editor: Editor, id: string, shape: EllipseShape): ShapeWidget[] {
  const { cx, cy, w, h, angle = 0 } = shape;
  if (Math.min(w, h) * editor.view.zoom < LEAST_ELLIPSE) return [];
  const { pieStart, pieEnd } = pieAngles(shape);
  const ends: [PieEnd, number][] = [['start', pieStart]];
  // If both widgets coincide, the last one is on top.
  if (isPieShape(shape)) ends.push(['end', pieEnd]);
  const turn = rotateMatrix(angle, cx, cy);
  return ends.map(([pie, at]) => {
    const rim = applyMatrix(turn, cx + (w / 2) * cosDegrees(at), cy - (h / 2) * sinDegrees(at));
    return { id: `pie:${id}:${pie}`, pie, ...outside(editor, { x: cx, y: cy }, rim) };
  });
}

function sidesWidget(editor: Editor, { id, anchors }: PathNode, { cx, cy, r }: PolygonShape): ShapeWidget[] {
  const [a, b] = anchors;
  if (r * editor.view.zoom < LEAST_RADIUS || anchors.length < 3) return [];
  const middle = { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 };
  return [{ id: `sides:${id}`, ...outside(editor, { x: cx, y: cy }, middle) }];
}

/** Returns the widget position outside a point on the shape, in the direction away from the center. */
function outside({ view }: Editor, from: Point, rim: Point): Pick<ShapeWidget, 'place' | 'center'> {
  const center = view.toScreen(from.x, from.y);
  const { x, y } = view.toScreen(rim.x, rim.y);
  const outwards = towards(center, { x, y });
  return {
    center,
    place: { x: x + outwards.x * SHAPE_WIDGET_OFFSET, y: y + outwards.y * SHAPE_WIDGET_OFFSET },
  };
}

function towards(from: Point, to: Point): Point {
  const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
  return { x: (to.x - from.x) / length, y: (to.y - from.y) / length };
}

interface PieAngles {
  pieStart: number;
  pieEnd: number;
}

const pieAngles = (shape: EllipseShape): PieAngles =>
  isPieShape(shape) ? { pieStart: shape.pieStart, pieEnd: shape.pieEnd } : { pieStart: 0, pieEnd: 0 };

/**
 * Returns the ellipse parameter for the direction of a point, in degrees, counterclockwise from the ellipse's
 * own x axis.
 */
function angleAround({ cx, cy, w, h, angle = 0 }: EllipseShape, { x, y }: Point): number {
  const at = applyMatrix(rotateMatrix(-angle, cx, cy), x, y);
  const radians = Math.atan2((cy - at.y) / (h / 2 || 1), (at.x - cx) / (w / 2 || 1));
  return wholeTurn(roundTo((radians * 180) / Math.PI, 6));
}
