import type { Transaction } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { formatDocLength } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point, Rect } from '../../core/geometry/types';
import { clearFeedback, DRAG_THRESHOLD } from '../../editing/gestures/gesture';
import { snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints, type SnapContext } from '../../editing/gestures/snap-points';
import { Tool } from '../../editing/gestures/tool';
import type { App } from '../../shell/app/app';
import { type DrawingPlane, shapeDrawPlane } from './drawing-plane';
import { buildShape, rebuildShape, type ShapeItem } from './shape-items';
import { trailKeyDown, watchTrailKey } from './trail-key';

/** What a tool has to say about a shape: one object, several, or nothing yet. */
export type BuiltShape = ShapeItem | ShapeItem[] | null;

/** What a click asked for: with `alt` it is the middle of the shape. */
export type ShapeClick = Pick<ToolEvent, 'alt'>;

/** A drag that draws, from press to release. Points are those of the plane that is drawn on. */
export interface ShapeDrag {
  /** Where the pointer was pressed, after snapping. */
  x0: number;
  y0: number;
  /** Where it is now, after snapping. */
  x: number;
  y: number;
  /** The press in screen pixels. */
  sx0: number;
  sy0: number;
  snap: SnapContext;
  /** Open from the first shape on. */
  tx: Transaction | null;
  /** The node that follows the pointer. */
  id: string | null;
  moved: boolean;
  /** The keys held at the last move. */
  shift: boolean;
  alt: boolean;
  mod: boolean;
  plane: DrawingPlane | null;
  /** The pointer at the last move, in document points and not snapped. */
  last: Point | null;
  /** Where on the screen the last copy of a trail was begun. */
  trailAt: Point | null;
  /** All that the drag has drawn; more than one with the trail key held. */
  shapes: string[];
}

/** A tool that draws a shape while the pointer is dragged, and asks for numbers after a click. */
export abstract class ShapeTool extends Tool {
  drag: ShapeDrag | null = null;
  /** The plane of the last click, which the shape entered by numbers goes onto. */
  private clickPlane: DrawingPlane | null = null;

  constructor(app: App) {
    super(app);
    watchTrailKey();
  }

  /** The shape for the state of a drag. */
  abstract build(drag: ShapeDrag): BuiltShape;

  /** The undo text, which also titles the tool's dialogs. */
  get title(): string {
    return (this.constructor as typeof ShapeTool).label.replace(/ Tool$/, '');
  }

  override activate(): void {
    this.setCursor('crosshair');
    this.status();
  }

  override deactivate(): void {
    this.cancel();
  }

  override commit(): void {
    this.cancel();
  }

  /** During a drag, keys shape what is drawn rather than run commands. */
  override claimsKey(): boolean {
    return !!this.drag?.moved;
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor || !this.mayDraw(editor)) return;
    const snap = collectSnapPoints(editor);
    const plane = shapeDrawPlane(editor, this);
    const at = this.toPlane(plane, snapPoint(editor, event.x, event.y, snap));
    if (!at) return;
    this.drag = {
      x0: at.x,
      y0: at.y,
      x: at.x,
      y: at.y,
      sx0: event.sx,
      sy0: event.sy,
      snap,
      tx: null,
      id: null,
      moved: false,
      shift: event.shift,
      alt: event.alt,
      mod: event.mod,
      plane,
      last: null,
      trailAt: null,
      shapes: [],
    };
  }

  override onPointerMove(event: ToolEvent): void {
    const { editor, drag } = this;
    if (!editor || !drag) return;
    drag.moved ||= Math.hypot(event.sx - drag.sx0, event.sy - drag.sy0) >= DRAG_THRESHOLD;
    if (!drag.moved) return;
    const from = this.toPlane(drag.plane, drag.last ?? event);
    const to = this.toPlane(drag.plane, event);
    if (!from || !to) return;
    drag.last = { x: event.x, y: event.y };
    if (this.app.input.spaceDown) this.moveShape(editor, drag, to.x - from.x, to.y - from.y);
    else if (!this.follow(editor, drag, event)) return;
    this.update(event);
  }

  override onPointerUp(event: ToolEvent): void {
    const { drag } = this;
    this.drag = null;
    if (!drag) return;
    clearFeedback(this.editor);
    if (drag.moved) {
      drag.tx?.commit();
      return;
    }
    this.clickPlane = drag.plane;
    void this.clickDialog(drag.x0, drag.y0, event);
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const { drag } = this;
    if (!drag) return this.clickByKey(event);
    if (event.key === 'Escape') {
      this.cancel();
      return true;
    }
    const step = event.key === 'ArrowUp' ? 1 : event.key === 'ArrowDown' ? -1 : 0;
    if (!drag.moved || !step || !this.arrow(step)) return false;
    this.update(null);
    return true;
  }

  override cancel(): void {
    const { drag } = this;
    this.drag = null;
    if (!drag) return;
    drag.tx?.cancel();
    clearFeedback(this.editor);
  }

  /** The rectangle that a drag spans: square with Shift, about the press with Alt. */
  box(drag: ShapeDrag): Rect {
    const { x0, y0, shift, alt } = drag;
    let { x: dx, y: dy } = this.span(drag);
    if (shift) ({ x: dx, y: dy } = evenSides(dx, dy));
    const [w, h] = [Math.abs(dx), Math.abs(dy)];
    if (alt) return { x: x0 - w, y: y0 - h, w: 2 * w, h: 2 * h };
    return { x: Math.min(x0, x0 + dx), y: Math.min(y0, y0 + dy), w, h };
  }

  /** A document point on the plane that is drawn on. */
  toPlane(plane: DrawingPlane | null, { x, y }: Point): Point | null {
    return plane ? plane.toPlane(x, y) : { x, y };
  }

  /** Inserts a drawn node and answers what to select. */
  place(editor: Editor, node: Node, descendants: readonly Node[], plane: DrawingPlane | null): string {
    const layer = plane && editor.targetLayer();
    return layer
      ? plane.insert(editor.doc, node, layer.id, descendants)
      : editor.insertDrawn(node, descendants);
  }

  /** Has the document show the current state of the drag. Without an event, a key has changed it. */
  update(event: ToolEvent | null): void {
    const { editor, drag } = this;
    const built = drag && this.build(drag);
    if (!editor || !built) return;
    if (!drag.id || (event && this.leavesTrail(drag, event))) this.drawNew(editor, drag, built, event);
    else rebuildShape(editor, drag.id, built);
    if (event && this.drag)
      editor.feedback = { sx: event.sx, sy: event.sy, text: this.measure(editor, drag) };
  }

  /** Inserts finished shapes as one undo step and selects them. */
  insertExact(built: BuiltShape): void {
    const { editor, clickPlane } = this;
    this.clickPlane = null;
    if (!editor || !built) return;
    this.beginChange(() =>
      editor.doc.transact(this.title, () => {
        const { node, descendants } = buildShape(editor, built);
        editor.select([this.place(editor, node, descendants, clickPlane)]);
      }),
    );
  }

  /** Asks for exact values after a click at a point, and draws by them. */
  async clickDialog(_x: number, _y: number, _click: ShapeClick): Promise<void> {}

  /** An arrow key during a drag: up is +1, down -1. Answers whether that changed anything. */
  arrow(_step: number): boolean {
    return false;
  }

  /** What is shown beside the pointer. */
  protected measure(editor: Editor, drag: ShapeDrag): string {
    const { w, h } = this.box(drag);
    return `W: ${formatDocLength(editor, w)}\nH: ${formatDocLength(editor, h)}`;
  }

  /**
   * How far the drag reaches. Near what the press has snapped to, the end would snap to the same line and the shape
   * would be flat: there the pointer itself counts.
   */
  private span({ x0, y0, x, y, plane, last }: ShapeDrag): Point {
    const pointer = last && !this.editor?.viewOptions.snapToGrid && this.toPlane(plane, last);
    const at = pointer || { x, y };
    return { x: x - x0 || at.x - x0, y: y - y0 || at.y - y0 };
  }

  private mayDraw(editor: Editor): boolean {
    if (editor.canDrawInTarget()) return true;
    this.app.notify('The target layer is locked or hidden.');
    return false;
  }

  /** Enter asks for exact values as a click does; the shape comes into the middle of the view. */
  private clickByKey(event: KeyboardEvent): boolean {
    const { editor } = this;
    if (!editor || !this.isEnterOnCanvas(event)) return false;
    const { x, y } = editor.view.center;
    if (this.mayDraw(editor)) {
      this.clickPlane = shapeDrawPlane(editor, this);
      void this.clickDialog(x, y, { alt: true });
    }
    return true;
  }

  /** With Space held the shape moves as it is, and nothing snaps. */
  private moveShape(editor: Editor, drag: ShapeDrag, dx: number, dy: number): void {
    editor.alignmentGuides = null;
    drag.x0 += dx;
    drag.y0 += dy;
    drag.x += dx;
    drag.y += dy;
  }

  /** Takes the drag's end to the pointer; answers false where the plane has no such place. */
  private follow(editor: Editor, drag: ShapeDrag, event: ToolEvent): boolean {
    const { lines, labels, ...snapped } = snapPoint(editor, event.x, event.y, drag.snap);
    const at = this.toPlane(drag.plane, snapped);
    if (!at) return false;
    editor.alignmentGuides = { lines, labels };
    drag.x = at.x;
    drag.y = at.y;
    drag.shift = event.shift;
    drag.alt = event.alt;
    drag.mod = event.mod;
    return true;
  }

  private leavesTrail({ trailAt }: ShapeDrag, { sx, sy }: ToolEvent): boolean {
    if (!trailKeyDown()) return false;
    return !trailAt || Math.hypot(sx - trailAt.x, sy - trailAt.y) >= DRAG_THRESHOLD;
  }

  private drawNew(
    editor: Editor,
    drag: ShapeDrag,
    built: ShapeItem | ShapeItem[],
    event: ToolEvent | null,
  ): void {
    drag.tx ??= this.beginChange(() => editor.doc.begin(this.title));
    if (!drag.tx) {
      this.drag = null;
      clearFeedback(editor);
      return;
    }
    if (event) drag.trailAt = { x: event.sx, y: event.sy };
    const { node, descendants } = buildShape(editor, built);
    drag.id = node.id;
    drag.shapes.push(this.place(editor, node, descendants, drag.plane));
    editor.select(drag.shapes);
  }
}

/** Two sides made as long as the longer one, each in its own direction. */
export function evenSides(dx: number, dy: number): Point {
  const side = Math.max(Math.abs(dx), Math.abs(dy));
  return { x: dx < 0 ? -side : side, y: dy < 0 ? -side : side };
}
