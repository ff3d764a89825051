import type { Transaction } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point, Rect } from '../../core/geometry/types';
import { dragRect } from '../../editing/gestures/drag-rect';
import { clearFeedback, DRAG_THRESHOLD, sizeText } from '../../editing/gestures/gesture';
import { snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints, type SnapContext } from '../../editing/gestures/snap-points';
import { Tool } from '../../editing/gestures/tool';
import type { App } from '../../shell/app/app';
import { type DrawingPlane, shapeDrawPlane } from './drawing-plane';
import { buildShape, rebuildShape, type ShapeItem } from './shape-items';
import { trailKeyDown, watchTrailKey } from './trail-key';

/** The result of building a shape: one object, several, or null if there is none yet. */
export type BuiltShape = ShapeItem | ShapeItem[] | null;

/** The modifiers of a click. With `alt`, the clicked point is the center of the shape. */
export type ShapeClick = Pick<ToolEvent, 'alt'>;

/** A drag that draws a shape. Coordinates are those of the drawing plane. */
export interface ShapeDrag {
  /** The position of the press, snapped. */
  x0: number;
  y0: number;
  /** The current position, snapped. */
  x: number;
  y: number;
  /** The position of the press in screen pixels. */
  sx0: number;
  sy0: number;
  snap: SnapContext;
  /** Opened when the first shape is drawn. */
  tx: Transaction | null;
  /** The id of the shape that follows the pointer. */
  id: string | null;
  moved: boolean;
  /** The modifier keys at the last move. */
  shift: boolean;
  alt: boolean;
  mod: boolean;
  plane: DrawingPlane | null;
  /** The last pointer position in document coordinates, not snapped. */
  last: Point | null;
  /** The screen position at which the last shape of a trail was started. */
  trailAt: Point | null;
  /** The ids of all shapes drawn. More than one with the trail key. */
  shapes: string[];
}

/** A tool that draws a shape by dragging. A click opens a dialog for exact values. */
export abstract class ShapeTool extends Tool {
  static override readonly cursor: string = 'crosshair';

  drag: ShapeDrag | null = null;
  /** The drawing plane of the last click, for the shape that the dialog inserts. */
  private clickPlane: DrawingPlane | null = null;

  constructor(app: App) {
    super(app);
    watchTrailKey();
  }

  /** Returns the shape for the current state of a drag. */
  abstract build(drag: ShapeDrag): BuiltShape;

  override deactivate(): void {
    this.cancel();
  }

  override commit(): void {
    this.cancel();
  }

  /** During a drag, keys change the shape instead of running commands. */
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

  /** Returns the rectangle of a drag: a square with Shift, centered at the press with Alt. */
  box(drag: ShapeDrag): Rect {
    return dragRect({ x: drag.x0, y: drag.y0 }, this.endOf(drag), drag);
  }

  /** Converts a document point to the drawing plane. */
  toPlane(plane: DrawingPlane | null, { x, y }: Point): Point | null {
    return plane ? plane.toPlane(x, y) : { x, y };
  }

  /** Inserts a drawn node. Returns the id to select. */
  place(editor: Editor, node: Node, descendants: readonly Node[], plane: DrawingPlane | null): string {
    const layer = plane && editor.targetLayer();
    return layer
      ? plane.insert(editor.doc, node, layer.id, descendants)
      : editor.insertDrawn(node, descendants);
  }

  /** Updates the document to the current state of the drag. `event` is null if a key changed it. */
  update(event: ToolEvent | null): void {
    const { editor, drag } = this;
    const built = drag && this.build(drag);
    if (!editor || !built) return;
    if (!drag.id || (event && this.leavesTrail(drag, event))) this.drawNew(editor, drag, built, event);
    else rebuildShape(editor, drag.id, built);
    if (event && this.drag)
      editor.feedback = { sx: event.sx, sy: event.sy, text: this.measure(editor, drag) };
  }

  /** Inserts and selects a shape, in one undo step. */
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

  /** Asks for exact values after a click and inserts the shape. */
  async clickDialog(_x: number, _y: number, _click: ShapeClick): Promise<void> {}

  /** Handles the up (+1) and down (−1) arrow keys during a drag. Returns true if the shape has changed. */
  arrow(_step: number): boolean {
    return false;
  }

  /** Returns the text shown beside the pointer. */
  protected measure(editor: Editor, drag: ShapeDrag): string {
    return sizeText(editor, this.box(drag));
  }

  /**
   * Returns the end of the drag. If start and end have snapped to the same line, uses the unsnapped pointer
   * position, since the shape would otherwise be flat.
   */
  private endOf({ x0, y0, x, y, plane, last }: ShapeDrag): Point {
    const pointer = last && !this.editor?.viewOptions.snapToGrid && this.toPlane(plane, last);
    const free = pointer || { x, y };
    return { x: x === x0 ? free.x : x, y: y === y0 ? free.y : y };
  }

  /** Enter opens the dialog like a click. The shape is centered in the view. */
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

  /** With Space held, moves the shape without snapping. */
  private moveShape(editor: Editor, drag: ShapeDrag, dx: number, dy: number): void {
    editor.alignmentGuides = null;
    drag.x0 += dx;
    drag.y0 += dy;
    drag.x += dx;
    drag.y += dy;
  }

  /** Moves the end of the drag to the pointer. Returns false if it isn't on the drawing plane. */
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
