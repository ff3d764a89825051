/*
 * Paints the presence of other participants over the canvas, in screen pixels. For each one, the
 * selected objects are turned into outlines, and the name goes to the pointer or, without a
 * pointer, to the first selected object. Coordinates pass through the view before drawing, so line
 * widths, arrows and labels keep their size at any zoom.
 */
import { localBounds } from '../../core/bounds/node-bounds';
import { transformedRectCorners } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { IDENTITY_MATRIX } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import type { CollabSession } from '../session/collab-session';

/** How far outside the canvas pointers are still drawn, in pixels. */
const BEYOND = 20;
const FONT = '600 11px Inter, system-ui, sans-serif';
/**
 * Offsets from the pointer's position in screen pixels. The first point is the tip, so it must
 * stay at zero for the arrow to point at the exact place.
 */
const ARROW: readonly [number, number][] = [
  [0, 0],
  [0, 16],
  [4.5, 12],
  [11, 12],
];

/** Draws the selections and pointers of the other participants. */
export function drawPresence(
  context: CanvasRenderingContext2D,
  editor: Editor,
  session: CollabSession,
): void {
  for (const { username, guest, color, state } of session.participants()) {
    const name = guest ? `${username} · guest` : username;
    // A selection can name objects that this copy of the document doesn't contain, and those are
    // skipped.
    const outlines = (state.selection ?? []).flatMap(id => {
      const node = editor.doc.get(id);
      return node ? [nodeScreenCorners(editor, node)] : [];
    });
    context.strokeStyle = color;
    context.lineWidth = 1.5;
    for (const outline of outlines) tracePolygon(context, outline).stroke();
    if (state.cursor) drawPointer(context, editor, state.cursor, color, name, !!state.commenting);
    else if (outlines[0]?.length) {
      // Picks the highest corner, and the leftmost of equally high ones, so the tag also fits
      // rotated frames. For a corner at y = 60, the tag spans 40 to 57 and leaves a gap of 3
      // pixels.
      const [top] = outlines[0].toSorted((a, b) => a.y - b.y || a.x - b.x);
      drawNameTag(context, name, top.x, top.y - 20, color);
    }
  }
}

/** Returns the screen corners of an object's own frame, if it has one, or else of its bounding box. */
function nodeScreenCorners(editor: Editor, node: Node): Point[] {
  const hasFrame = node.type === 'text' || node.type === 'image';
  // Local bounds still need the object's transform, which keeps the outline of a rotated text or
  // image rotated with it. The other bounds are used as they are, hence the identity matrix below.
  const bounds = hasFrame ? localBounds(node) : editor.nodeBounds(node.id);
  if (!bounds) return [];
  const corners = transformedRectCorners(bounds, hasFrame ? node.transform : IDENTITY_MATRIX);
  return corners.map(({ x, y }) => editor.view.toScreen(x, y));
}

function drawNameTag(
  context: CanvasRenderingContext2D,
  text: string,
  x: number,
  y: number,
  color: string,
): void {
  context.save();
  context.font = FONT;
  context.textAlign = 'left';
  context.textBaseline = 'middle';
  context.beginPath();
  // The width includes 5 pixels of padding on either side of the text. The font has to be set
  // before measuring.
  context.roundRect(x, y, context.measureText(text).width + 10, 17, 4);
  context.fillStyle = color;
  context.fill();
  context.fillStyle = '#ffffff';
  context.fillText(text, x + 5, y + 9);
  context.restore();
}

function drawPointer(
  context: CanvasRenderingContext2D,
  { view }: Editor,
  cursor: Point,
  color: string,
  name: string,
  isCommenting: boolean,
): void {
  const { x, y } = view.toScreen(cursor.x, cursor.y);
  // The tolerance keeps an arrow or tag visible that starts just outside. On a canvas 400 wide, a
  // pointer at x = 415 is drawn and one at 425 isn't.
  if (x < -BEYOND || y < -BEYOND || x > view.width + BEYOND || y > view.height + BEYOND) return;
  const arrow = ARROW.map(([dx, dy]) => ({ x: x + dx, y: y + dy }));
  tracePolygon(context, arrow).fillStyle = color;
  context.fill();
  context.strokeStyle = '#ffffff';
  // Filling keeps the current path, so this strokes the same arrow, with the line width set in
  // drawPresence.
  context.stroke();
  drawNameTag(context, name + (isCommenting ? ' (commenting)' : ''), x + 10, y + 14, color);
}

function tracePolygon(context: CanvasRenderingContext2D, points: readonly Point[]): CanvasRenderingContext2D {
  context.beginPath();
  // After beginPath, the first lineTo acts like moveTo, so no separate start is needed.
  for (const { x, y } of points) context.lineTo(x, y);
  context.closePath();
  return context;
}
