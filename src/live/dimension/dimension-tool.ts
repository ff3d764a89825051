/*
 * Creates dimensions from clicks or drags and moves the handles of selected ones. `pick` holds the
 * dimension being made, `grab` a pressed handle, and `hover` the first point as a preview while
 * neither is active. A press starts a pick in `begin`, `addPoint` collects its points, and
 * `makeDraft` turns them into a draft node. `place` then moves the line, arc or label with the
 * pointer until `finish` inserts the draft. The tool adds nothing to the document before that, so
 * canceling a pick only has to drop its state.
 */
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { clearFeedback, DRAG_THRESHOLD, type Gesture } from '../../editing/gestures/gesture';
import type { SnapContext } from '../../editing/gestures/snap-points';
import { Tool } from '../../editing/gestures/tool';
import { createDimension } from './create-dimension';
import { dimensionToolHint, dimensionToolSettings, newDimensionStyle } from './dimension-choices';
import { DIMENSION_KIND_LABELS, type LinearOrientation, type MeasuredPoints } from './dimension-record';
import { distance } from './dimension-vectors';
import { type DimensionPick, drawPick, drawPickedPoints } from './draw-pick';
import { type DimensionHandle, dimensionHandleDrag, hitDimensionHandle } from './handles';
import { dimensionGeometry, holdsOf } from './held-points';
import { dimensionSnapContext, type PickedPoint, pickCirclePoints, pickDimensionPoint } from './pick-point';
import { formatDimensionLength } from './value-text';

/** A pressed handle of a selected dimension. `drag` is set once the pointer has moved. */
interface Grab {
  handle: DimensionHandle;
  press: ToolEvent;
  drag: Gesture | null;
}

/** How long snap targets are cached while hovering, in milliseconds. */
const HOVER_SNAP_TIME = 800;

/** Measures lengths, angles and circles. Each click adds a point, and the last one places the dimension. */
export class DimensionTool extends Tool {
  /** Every click adds a point, so double-clicks must be handled as separate clicks. */
  override readonly pressesApart = true;
  /**
   * Has no `draft` while points are being collected. Once the draft exists, only its position is
   * still open.
   */
  private pick: DimensionPick | null = null;
  private grab: Grab | null = null;
  /** The point that the first click would add. */
  private hover: PickedPoint | null = null;
  private hoverSnap: { doc: Document; since: number; context: SnapContext } | null = null;

  override activate(): void {
    this.setCursor('crosshair');
    this.status(dimensionToolHint(this.app));
  }

  override deactivate(): void {
    this.commit();
  }

  override claimsKey({ key }: KeyboardEvent): boolean {
    return !!(this.pick || this.grab) && ['Escape', 'Enter', 'Backspace', 'Delete'].includes(key);
  }

  override isDrawing(): boolean {
    return !!this.pick;
  }

  /**
   * Drops the whole pick, unlike Backspace, which removes one point.
   */
  override takeBack(): boolean {
    if (!this.pick) return false;
    this.cancel();
    this.overlay();
    return true;
  }

  override onHover(event: ToolEvent): void {
    const { editor, pick } = this;
    if (!editor) return;
    if (!pick) this.showNext(editor, event);
    else if (pick.draft) this.place(editor, pick, event);
    else this.preview(editor, pick, event);
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    this.hover = null;
    // Handles are only tested between dimensions, so a press on a handle during a pick still adds
    // a point or places the draft.
    if (!this.pick) {
      const handle = hitDimensionHandle(editor, event);
      if (handle) this.grab = { handle, press: event, drag: null };
      else this.begin(editor, event);
      return;
    }
    // Kept in screen coordinates, because the drag threshold is compared in them.
    const press = { x: event.sx, y: event.sy };
    this.pick.press = press;
    this.pick.moved = false;
    // The press only announces the commit. The release takes the final position, so the line can
    // still be moved while the button is down.
    if (this.pick.draft) this.pick.commitOnUp = true;
    else this.addPoint(editor, this.pick, event);
  }

  override onPointerMove(event: ToolEvent): void {
    const { editor, pick, grab } = this;
    if (grab && editor) {
      const { handle, press } = grab;
      // Without enough movement there is no drag, and the release starts a new dimension at this
      // handle instead.
      if (!grab.drag && !isApart({ x: press.sx, y: press.sy }, event)) return;
      // The drag starts from the original press, not from this event, so it begins where the
      // handle was grabbed.
      grab.drag ??= dimensionHandleDrag(this.app, editor, handle, press);
      grab.drag.move(event);
    } else if (pick) {
      // Once set, `moved` stays set until the release, so returning to the start still counts as a
      // drag.
      if (pick.press) pick.moved ||= isApart(pick.press, event);
      this.onHover(event);
    }
  }

  override onPointerUp(event: ToolEvent): void {
    // `pick` is read before `beginAtHandle` can start a new one, so this release isn't also
    // applied to the new pick.
    const { editor, pick, grab } = this;
    this.grab = null;
    if (grab?.drag) grab.drag.end(event);
    else if (grab && editor) this.beginAtHandle(editor, grab.handle, event);
    if (!editor || !pick?.press) return;
    const { moved } = pick;
    pick.press = null;
    pick.moved = false;
    if (pick.draft) {
      this.place(editor, pick, event);
      // A length takes three clicks: the second press creates the draft, its release leaves it
      // open, and the third press sets `commitOnUp`. Dragging from the second press places and
      // finishes the dimension in one go.
      if (pick.commitOnUp || moved) this.finish();
    } else if (moved) this.addPoint(editor, pick, event);
  }

  override onKeyDown({ key }: KeyboardEvent): boolean {
    const { pick } = this;
    if (!pick && !this.grab) return false;
    if (key === 'Escape') this.cancel();
    else if (!pick) return false;
    else if (key === 'Enter' && pick.draft) this.finish();
    else if ((key === 'Backspace' || key === 'Delete') && !pick.draft) {
      pick.points.pop();
      // A pick can't go on without points, because `preview` measures from the first one.
      if (!pick.points.length) this.cancel();
    } else return false;
    this.overlay();
    return true;
  }

  override cancel(): void {
    const { pick, grab } = this;
    this.pick = this.grab = null;
    grab?.drag?.cancel();
    if (pick) clearFeedback(this.editor);
  }

  /** Keeps a dimension that only has to be placed, and discards incomplete ones. */
  override commit(): void {
    if (this.pick?.draft) this.finish();
    else this.cancel();
    this.hover = this.hoverSnap = null;
  }

  override openOptions(): unknown {
    return this.app.commands.run('dimension.toolOptions');
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
    const { pick, hover } = this;
    if (pick) drawPick(context, editor, pick);
    else if (hover) drawPickedPoints(context, editor, [hover]);
  }

  /** Shows what a click would do: drag a handle or add a point. */
  private showNext(editor: Editor, event: ToolEvent): void {
    const handle = hitDimensionHandle(editor, event);
    this.setCursor(handle ? 'move' : 'crosshair');
    this.hover = null;
    if (handle) return;
    const { doc } = editor;
    const now = performance.now();
    // Without a cache, the document comparison fails and a context is built. Otherwise it is
    // reused for up to 800 ms, so that it isn't rebuilt on every pointer move.
    if (this.hoverSnap?.doc !== doc || now - this.hoverSnap.since > HOVER_SNAP_TIME)
      this.hoverSnap = { doc, since: now, context: dimensionSnapContext(editor) };
    const { associative } = dimensionToolSettings(this.app);
    this.hover = pickDimensionPoint(editor, event, this.hoverSnap.context, null, associative);
  }

  /** Starts a dimension at the pointer, or at an existing point. */
  private begin(editor: Editor, event: ToolEvent, first?: PickedPoint): void {
    if (!this.mayDraw(editor)) return;
    const { kind, associative } = dimensionToolSettings(this.app);
    // A pick that starts at a handle begins on release and has no press. One that starts at the
    // pointer records the press, so that a drag can add the second point on release.
    const pick: DimensionPick = {
      kind,
      points: first ? [first] : [],
      snap: dimensionSnapContext(editor),
      style: newDimensionStyle(this.app, editor),
      press: first ? null : { x: event.sx, y: event.sy },
      moved: false,
      hover: null,
      draft: null,
      commitOnUp: false,
    };
    this.pick = pick;
    if (first) return;
    // A circle under the pointer gives both points at once, so only the label remains to be
    // placed. Otherwise the two points are picked one by one.
    const circle = kind === 'radial' ? pickCirclePoints(editor, event, associative) : null;
    if (circle) {
      pick.points = circle;
      this.makeDraft(editor, pick, event);
    } else this.addPoint(editor, pick, event);
  }

  /** Starts a new dimension at a point of an existing one. */
  private beginAtHandle(editor: Editor, { node, part, layout }: DimensionHandle, event: ToolEvent): void {
    const { kind, associative } = dimensionToolSettings(this.app);
    // The label and the line aren't measured points, so clicking them starts nothing.
    const point = part !== 'label' && part !== 'line' && layout.effective[part];
    if (!point || kind === 'radial') return;
    // The new dimension is attached to the same object as the clicked point, if that point is
    // attached and attaching is switched on.
    const ref = associative && holdsOf(node).find(([held]) => held === part)?.[1];
    this.begin(editor, event, { ...point, ref: ref || null });
    this.overlay();
  }

  private pointAt(editor: Editor, pick: DimensionPick, event: ToolEvent): PickedPoint {
    const { associative } = dimensionToolSettings(this.app);
    // The guides are only for display, so they are split off and don't end up in the stored point.
    const { guides, ...point } = pickDimensionPoint(
      editor,
      event,
      pick.snap,
      pick.points[0] ?? null,
      associative,
    );
    editor.alignmentGuides = guides;
    return point;
  }

  /** Adds a point, unless it is the same as the first one. */
  private addPoint(editor: Editor, pick: DimensionPick, event: ToolEvent): void {
    const point = this.pointAt(editor, pick, event);
    const [first] = pick.points;
    if (first && distance(first, point) < 1e-6) return;
    pick.points.push(point);
    pick.hover = null;
    // An angle needs its vertex and a point on each arm, while the other kinds need two points.
    if (pick.points.length === (pick.kind === 'angular' ? 3 : 2)) this.makeDraft(editor, pick, event);
    this.overlay();
  }

  private preview(editor: Editor, pick: DimensionPick, event: ToolEvent): void {
    const point = this.pointAt(editor, pick, event);
    pick.hover = point;
    // For angles, one picked point gives index 0 and 'First arm', and two give index 1 and 'Second
    // arm'. Other kinds show the distance from the first point.
    const text =
      pick.kind === 'angular'
        ? ['First arm', 'Second arm'][pick.points.length - 1]
        : formatDimensionLength(distance(pick.points[0], point), pick.style, editor.doc.root.units);
    editor.feedback = { sx: event.sx, sy: event.sy, text };
  }

  private makeDraft(editor: Editor, pick: DimensionPick, event: ToolEvent): void {
    const { orient, radial, associative } = dimensionToolSettings(this.app);
    // The order matches the order of the clicks: the first click of an angle is its vertex.
    const parts = pick.kind === 'angular' ? (['vertex', 'p1', 'p2'] as const) : (['p1', 'p2'] as const);
    // Only the coordinates are copied. The references to objects go into `attach` instead.
    const points = Object.fromEntries(
      parts.map((part, i) => [part, { x: pick.points[i].x, y: pick.points[i].y }]),
    );
    const holds = parts.flatMap((part, i) => (pick.points[i].ref ? [[part, pick.points[i].ref]] : []));
    pick.draft = createDimension(pick.kind, points as unknown as MeasuredPoints, {
      orient:
        pick.kind === 'radial' ? radial : pick.kind === 'linear' && orient !== 'auto' ? orient : undefined,
      attach: associative && holds.length ? Object.fromEntries(holds) : null,
      dim: pick.style,
    });
    editor.alignmentGuides = null;
    this.place(editor, pick, event);
  }

  /** Moves the dimension line, arc or label to the pointer. */
  private place(editor: Editor, pick: DimensionPick, event: ToolEvent): void {
    if (!pick.draft) return;
    // The position follows the pointer itself, without snapping, as it isn't a measured point.
    const at = { x: event.x, y: event.y };
    const { p1, p2 } = pick.draft;
    // Checks the setting instead of the draft, which already has a concrete orientation after the
    // first call. This way the orientation can keep changing until the dimension is finished.
    const isAuto = pick.kind === 'linear' && dimensionToolSettings(this.app).orient === 'auto';
    pick.draft = { ...pick.draft, at, ...(isAuto && { orient: autoLinearOrientation(p1, p2, at) }) };
    const { text } = dimensionGeometry(editor.doc, pick.draft);
    editor.feedback = { sx: event.sx, sy: event.sy, text };
  }

  private finish(): void {
    const { editor, pick } = this;
    // Clears the pick and its feedback before the insertion. The draft survives in the local
    // `pick`.
    this.cancel();
    const draft = pick?.draft;
    if (!editor || !draft) return;
    // Insertion and selection share one transaction, named after the kind, for example 'Linear
    // Dimension'.
    this.beginChange(() =>
      editor.doc.transact(`${DIMENSION_KIND_LABELS[draft.kind]} Dimension`, () =>
        editor.select([editor.insertDrawn(draft)]),
      ),
    );
  }
}

/**
 * Returns `horizontal` if the dimension is placed above or below its points, `vertical` if it is placed
 * beside them, and otherwise `aligned`.
 */
function autoLinearOrientation(a: Point, b: Point, at: Point): LinearOrientation {
  const isWithin = (axis: 'x' | 'y') =>
    at[axis] >= Math.min(a[axis], b[axis]) && at[axis] <= Math.max(a[axis], b[axis]);
  // For points at (0, 0) and (100, 50), a position of (50, 80) is within x only and gives
  // `horizontal`, and (130, 20) is within y only and gives `vertical`. Both (50, 20), within the
  // box, and (130, 80), beyond a corner, give `aligned`.
  if (isWithin('x') === isWithin('y')) return 'aligned';
  return isWithin('x') ? 'horizontal' : 'vertical';
}

/**
 * Measured on screen, so the threshold doesn't depend on the zoom.
 */
const isApart = (from: Point, { sx, sy }: ToolEvent): boolean =>
  distance(from, { x: sx, y: sy }) >= DRAG_THRESHOLD;
