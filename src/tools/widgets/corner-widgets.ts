/*
 * Finds, paints and runs the round widgets that sit inside corners. Hit test, painting, drag and
 * dialog each ask cornerWidgetTargets anew, so no list of corners is kept here between calls; an
 * id made from node and index ties a hovered widget to its painting. A press leads through
 * cornerHandleAt to dragCorner, where movement sets the radius and an Alt-click without movement
 * steps the type. A double-click opens a form with a live preview. Edits go through
 * applyCornerSettings with the full list of targets, not only the pressed one.
 */
import { geometricBounds } from '../../core/bounds/node-bounds';
import { PreviewTransaction } from '../../core/document/preview-transaction';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { tangentDistance } from '../../core/geometry/corners';
import type { CornerType, Point } from '../../core/geometry/types';
import { type Gesture, isDragged } from '../../editing/gestures/gesture';
import type { App } from '../../shell/app/app';
import { CORNER_TYPE_OPTIONS, ROUNDING_OPTIONS } from '../properties/live-shape-fields';
import type { WidgetHandle } from '../selection/canvas-widgets';
import { applyCornerSettings } from './corner-settings';
import {
  CORNER_WIDGET_OFFSET,
  type CornerTarget,
  cornerWidgetDistance,
  cornerWidgetPlace,
  cornerWidgetTargets,
} from './corner-targets';
import { dragWidget, isOnWidget, LIMIT_COLOR, showsWidgets, WIDGET_COLOR } from './widget-drag';

/**
 * Up to this size, pressing the middle of an object moves it, even if widgets are there. In screen pixels.
 */
const SMALL = 48;
/**
 * Radii of the white disc and its colored dot. They are drawn around a place from toScreen, so
 * they are screen pixels and don't grow with the zoom.
 */
const RADIUS = 4.5;
const DOT = 1.6;

/**
 * Returns the widget under the pointer as a handle that rounds all corners with widgets. Returns null if
 * Shift is held, so that objects below can be selected.
 */
export function cornerHandleAt(app: App, editor: Editor, event: ToolEvent): WidgetHandle | null {
  if (event.shift || !showsWidgets(app, editor)) return null;
  const target = cornerWidgetTargets(app).find(each => isAt(editor, event, each));
  if (!target) return null;
  return {
    id: idOf(target),
    cursor: 'pointer',
    tip: 'Drag to round the corners | Option+click changes the corner type | Double-click for options',
    begin: press => dragCorner(app, editor, press, target),
    doubleClick: () => void cornersDialog(app, target),
  };
}

export function drawCornerWidgets(app: App, context: CanvasRenderingContext2D, editor: Editor): void {
  if (!showsWidgets(app, editor)) return;
  for (const target of cornerWidgetTargets(app)) {
    const { x, y } = placeOnScreen(editor, target);
    const color = target.limited ? LIMIT_COLOR : WIDGET_COLOR;
    context.lineWidth = editor.widgetHover === idOf(target) ? 2 : 1;
    context.strokeStyle = color;
    context.fillStyle = '#ffffff';
    context.beginPath();
    context.arc(x, y, RADIUS, 0, 2 * Math.PI);
    context.fill();
    context.stroke();
    context.fillStyle = color;
    context.beginPath();
    context.arc(x, y, DOT, 0, 2 * Math.PI);
    context.fill();
  }
}

const idOf = ({ node, index }: CornerTarget) => `corner:${node.id}:${index}`;

/**
 * The zoom goes into the place itself, because the gap between corner and widget is fixed in
 * screen pixels: dragCorner subtracts it as CORNER_WIDGET_OFFSET / zoom.
 */
function placeOnScreen({ view }: Editor, target: CornerTarget): Point {
  const { x, y } = cornerWidgetPlace(target, view.zoom);
  return view.toScreen(x, y);
}

function isAt(editor: Editor, event: ToolEvent, target: CornerTarget): boolean {
  const { x, y } = placeOnScreen(editor, target);
  return isOnWidget(editor, event, x, y) && !isInMiddle(editor, event, target);
}

/**
 * Returns true if the pointer is in the middle of a small object, where the widgets overlap. Pressing there
 * should move the object.
 */
function isInMiddle({ doc, view }: Editor, event: ToolEvent, { node }: CornerTarget): boolean {
  const box = geometricBounds(doc, node);
  // The box is in document units, so its shorter side is scaled before the comparison. Without a
  // box there is no middle, and the widget wins.
  if (!box || Math.min(box.w, box.h) * view.zoom > SMALL) return false;
  // Within a sixth of the size on either side of the center, which is the middle third. For a box
  // from 500 to 530 that is between 510 and 520.
  const isNear = (from: number, size: number, at: number) => Math.abs(at - from - size / 2) < size / 6;
  return isNear(box.x, box.w, event.x) && isNear(box.y, box.h, event.y);
}

/** Rounds the corners so that the pressed widget follows the pointer. */
function dragCorner(app: App, editor: Editor, press: ToolEvent, target: CornerTarget): Gesture {
  // Taken once at the press, so that all moves set the same corners, however the edits change them
  // meanwhile.
  const targets = cornerWidgetTargets(app);
  const { x, y, theta, bisector, arcR, rounding } = target;
  const { zoom } = editor.view;
  // The way from the corner to the point, measured along the bisector. Movement across it doesn't
  // count.
  const inwards = (at: Point) => (at.x - x) * bisector.x + (at.y - y) * bisector.y;
  // Chosen so that start + inwards(press) is the distance for the present arcR without the fixed
  // gap. The exact grab point cancels out, and the radius doesn't jump when the drag begins.
  const start = cornerWidgetDistance(arcR, theta, zoom) - inwards(press) - CORNER_WIDGET_OFFSET / zoom;
  let moved = false;
  return dragWidget(editor, {
    label: 'Round Corners',
    follow: event => {
      // Stays true once the pointer has gone far enough, so returning to the start still yields a
      // step that restores the radius. Until then, null keeps dragWidget from opening a
      // transaction, and a release counts as a click.
      moved ||= isDragged(editor, press, event);
      if (!moved) return null;
      // The middle of an arc lies radius * (1 / sin(theta / 2) - 1) away from the corner; the
      // division inverts that. At 90 degrees the factor is 0.414, so 8.28 units give a radius of
      // 20. Pulling out past the corner stops at 0.
      const radius = Math.max(0, start + inwards(event)) / (1 / Math.sin(theta / 2) - 1);
      const r = rounding === 'relative' ? tangentDistance(radius, theta) : radius;
      return {
        change: () => applyCornerSettings(editor.doc, targets, { r }),
        text: `Radius: ${formatDocLength(editor, r)}`,
      };
    },
    click: event => {
      // A moved pointer can still end here if another open transaction kept the drag from starting
      // its own, hence the second condition.
      if (event.alt && !moved) changeType(app, editor, targets, target);
    },
  });
}

/** Changes all corners to the type after that of the clicked one. */
function changeType(
  app: App,
  { doc }: Editor,
  targets: readonly CornerTarget[],
  { type, r }: CornerTarget,
): void {
  // An unlisted type gives -1 and so leads to the first option. After the last option, the modulo
  // wraps around to the first.
  const index = CORNER_TYPE_OPTIONS.findIndex(({ value }) => value === type);
  const next = CORNER_TYPE_OPTIONS[(index + 1) % CORNER_TYPE_OPTIONS.length];
  // A radius above 0 is passed along with the type, for all targets. With 0 the spread adds
  // nothing, and only the type is passed.
  doc.transact('Corner Type', () =>
    applyCornerSettings(doc, targets, { type: next.value, ...(r > 0 && { r }) }),
  );
  app.notify(`Corners: ${next.label}`, { polite: true });
}

/** Opens the dialog for all corners with widgets, with the settings of one of them. */
async function cornersDialog(app: App, target: CornerTarget): Promise<void> {
  const { doc } = app.editor!;
  const targets = cornerWidgetTargets(app);
  const preview = new PreviewTransaction(doc, 'Corners');
  const show = (values: Required<CornerFields>) =>
    preview.show(() => applyCornerSettings(doc, targets, values));
  const values = await app.dialogs.form<CornerFields>({
    title: 'Corners',
    fields: [
      { key: 'type', label: 'Corner', type: 'radio', value: target.type, options: CORNER_TYPE_OPTIONS },
      { key: 'r', label: 'Radius', type: 'length', value: target.r, min: 0, max: 100_000 },
      {
        key: 'rounding',
        label: 'Rounding',
        type: 'radio',
        value: target.rounding,
        options: ROUNDING_OPTIONS.toReversed(),
      },
    ],
    onChange: show,
  });
  // Showing the final values again makes the commit hold exactly these, even if onChange never
  // ran. After a cancel, dispose alone takes the preview back.
  if (values) {
    const { type, r, rounding } = values;
    show({ type, r, rounding });
    preview.commit();
  }
  preview.dispose();
}

interface CornerFields {
  type: CornerType;
  /**
   * The tangent distance if rounding is relative, else the radius of the arc, as in dragCorner.
   */
  r: number;
  rounding: 'relative' | 'absolute';
}
