/*
 * Draws the handles of a selected mockup, finds the one under the pointer and turns a drag into
 * new corners for the artwork. The quad's corners and its centre form one list, and drawing, hit
 * testing and dragging share its indexes. Drawing and hit testing compare screen positions, while
 * the drag computes in document coordinates. Nothing is kept between calls: the quad is read from
 * the document each time, and a drag holds the quad it started with.
 */
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import type { ThemeColors } from '../../core/render/canvas-hooks';
import { layerColorOf } from '../../core/render/selection-outlines';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import type { App } from '../../shell/app/app';
import type { WidgetHandle } from '../../tools/selection/canvas-widgets';
import { dragWidget, showsWidgets } from '../../tools/widgets/widget-drag';
import { singleLiveGroup } from '../selected-live-groups';
import { setMockupQuad } from './mockup-operations';
import { editableMockupQuad, isMockup, type MockupNode } from './mockup-records';
import { centroid, isConvexQuad, type Quad } from './quad';

const REACH = 8;
const HALF = 5;
const HALF_HOVERED = 6.5;
const CORNERS = ['top left', 'top right', 'bottom right', 'bottom left'];
/**
 * Index of the centre handle. It must equal the number of corners, because mockupHandles appends
 * the centre after them and the overlay slices the list here.
 */
const MOVE = 4;

/** Returns the selected mockup and its corners if its artwork can be dragged on the canvas. */
function handleMockup(app: App, editor: Editor): { mockup: MockupNode; quad: Quad } | null {
  const mockup = singleLiveGroup(editor, isMockup);
  if (!mockup || !showsWidgets(app, editor)) return null;
  const { doc } = editor;
  if (doc.isLocked(mockup.id) || doc.isHidden(mockup.id)) return null;
  const quad = editableMockupQuad(doc, mockup);
  return quad && { mockup, quad };
}

/** Returns the screen positions of the corners and the center. */
function mockupHandles({ view }: Editor, quad: Quad): Point[] {
  return [...quad, centroid(quad)].map(({ x, y }) => view.toScreen(x, y));
}

/**
 * Drawing compares this id with editor.widgetHover and hit testing hands it out, so both must
 * build it here. Handle 2 gives "mockup:corner2" and handle 4 gives "mockup:move".
 */
const idOf = (handle: number) => `mockup:${handle === MOVE ? 'move' : `corner${handle}`}`;

export function drawMockupOverlay(
  app: App,
  context: CanvasRenderingContext2D,
  editor: Editor,
  colors: ThemeColors,
): void {
  for (const id of editor.topSelection()) {
    // Selected nodes that are not mockups, or whose corners can't be dragged, yield null and are
    // skipped.
    const quad = editor.doc.isHidden(id) ? null : editableMockupQuad(editor.doc, editor.doc.get(id));
    if (!quad) continue;
    const places = mockupHandles(editor, quad);
    const color = layerColorOf(editor, id) || colors.selection || '#4f80ff';
    context.save();
    context.strokeStyle = color;
    context.lineWidth = 1;
    context.setLineDash([5, 3]);
    context.beginPath();
    // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
    for (const { x, y } of places.slice(0, MOVE)) context.lineTo(x, y);
    context.closePath();
    context.stroke();
    context.setLineDash([]);
    context.lineWidth = 1.5;
    // Several selected mockups each get an outline, but handles appear only on the one that
    // handleMockup accepts.
    if (app.toolId === 'selection' && handleMockup(app, editor)?.mockup.id === id)
      for (const [handle, place] of places.entries())
        drawHandle(context, place, handle, color, editor.widgetHover === idOf(handle));
    context.restore();
  }
}

function drawHandle(
  context: CanvasRenderingContext2D,
  place: Point,
  handle: number,
  color: string,
  isHovered: boolean,
): void {
  const half = isHovered ? HALF_HOVERED : HALF;
  // Centres the handle on the middle of a pixel: 100.3 becomes 100.5.
  const [x, y] = [Math.round(place.x) + 0.5, Math.round(place.y) + 0.5];
  context.fillStyle = isHovered ? color : '#ffffff';
  context.beginPath();
  if (handle === MOVE) {
    const reach = half + 1;
    context.moveTo(x, y - reach);
    context.lineTo(x + reach, y);
    context.lineTo(x, y + reach);
    context.lineTo(x - reach, y);
    context.closePath();
  } else context.rect(x - half, y - half, 2 * half, 2 * half);
  context.fill();
  context.stroke();
}

export function mockupHandleAt(app: App, editor: Editor, event: ToolEvent): WidgetHandle | null {
  const found = handleMockup(app, editor);
  if (!found) return null;
  const { mockup, quad } = found;
  const reach = reachOf(event, REACH);
  // The first match wins, and the centre comes last, so on a tiny quad a corner is preferred to
  // moving the whole.
  const handle = mockupHandles(editor, quad).findIndex(
    ({ x, y }) => Math.hypot(event.sx - x, event.sy - y) <= reach,
  );
  if (handle < 0) return null;
  const moves = handle === MOVE;
  return {
    id: idOf(handle),
    cursor: moves ? 'move' : 'crosshair',
    tip: moves
      ? 'Drag to slide the art across the photo'
      : `Drag the ${CORNERS[handle]} corner of the art | Shift: along a side`,
    begin: press => mockupHandleDrag(editor, mockup, quad, handle, press),
  };
}

/** Drags one corner or the whole artwork. Ignores positions where the quad would fold. */
function mockupHandleDrag(
  editor: Editor,
  { id }: MockupNode,
  quad: Quad,
  handle: number,
  press: ToolEvent,
): Gesture {
  const length = (value: number) => formatDocLength(editor, value);
  return dragWidget(editor, {
    label: handle === MOVE ? 'Move Mockup Art' : 'Move Mockup Corner',
    follow(event) {
      // Measured from the press and applied to the starting quad, so repeated calls don't add up.
      const [dx, dy] = [event.x - press.x, event.y - press.y];
      // A dragged corner goes to the pointer itself, or to a side's line with Shift. Null means
      // that the whole quad moves.
      const corner = handle === MOVE ? null : event.shift ? alongSide(quad, handle, event) : event;
      const moved = quad.map(({ x, y }, k) =>
        corner ? (k === handle ? { x: corner.x, y: corner.y } : { x, y }) : { x: x + dx, y: y + dy },
      );
      if (!isConvexQuad(moved)) return null;
      const text = corner
        ? `X: ${length(corner.x)}\nY: ${length(corner.y)}`
        : `dX: ${length(dx)}\ndY: ${length(dy)}`;
      return { text, change: () => setMockupQuad(editor.doc, id, moved) };
    },
  });
}

/** Returns the point closest to the pointer on the lines of the two sides that meet at a corner. */
function alongSide(quad: Quad, corner: number, pointer: Point): Point {
  const start = quad[corner];
  const places = [1, 3].map(step => {
    const end = quad[(corner + step) % 4];
    const [dx, dy] = [end.x - start.x, end.y - start.y];
    // A side of length zero divides by 1 and leaves the corner in place. The factor isn't limited
    // to 0 to 1, so a side can also grow. With corner (100, 0), its neighbour at (0, 0) and the
    // pointer at (120, 5), it is -0.2, which gives (120, 0).
    const along = ((pointer.x - start.x) * dx + (pointer.y - start.y) * dy) / (dx * dx + dy * dy || 1);
    return { x: start.x + dx * along, y: start.y + dy * along };
  });
  const [next, previous] = places.map(({ x, y }) => Math.hypot(pointer.x - x, pointer.y - y));
  return previous < next ? places[1] : places[0];
}
