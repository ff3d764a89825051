/*
 * Turns a press on the selection's frame into one gesture and keeps the frame's drawing in step
 * with it. A press is first classified as a handle, a turning zone, the inside or nothing, then
 * combined with the mode and the modifier keys to choose moving, scaling, rotating or distorting.
 * The chosen gesture becomes the current drag. Moving, scaling and rotating pass through a
 * transform session, while distortion rewrites paths inside a document transaction. Both take
 * effect at the end of the drag and are rolled back on cancel. The distorted quadrilateral is
 * shared with the overlay, which draws it instead of the frame while it is set.
 */
import { roundTo } from '../../base/numbers';
import { frameMatrix, fromFramePoint, pointInRect, rectCorners, toFramePoint } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { skewMatrix, translateMatrix } from '../../core/geometry/matrix';
import type { Frame, Matrix, Point } from '../../core/geometry/types';
import { boundingBoxHandles, drawFrameHandles, type HandleName } from '../../core/render/bounding-box';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { polygon } from '../../core/render/selection-outlines';
import { type Gesture, isDragged, showDistance, showSize } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { objectAt } from '../../editing/gestures/object-at';
import { type FramePart, framePartAt, resizeCursorFor } from '../../editing/gestures/selection-frame';
import { scaleFrameSnapped } from '../../editing/gestures/snap-frame-handle';
import { collectSnapPoints } from '../../editing/gestures/snap-points';
import { TransformSession } from '../../editing/gestures/transform-session';
import { rotateObjects } from '../selection/object-gestures';
import { controlBounds, distortPaths, isDistortable, pathsToDistort } from './distort-paths';
import { type FreeTransformBar, type FreeTransformMode, freeTransformBar } from './free-transform-bar';
import { bilinearMap, perspectiveMap, perspectiveQuad, type Quad } from './quad-maps';

const REACHES = { handle: 6, turn: 22 };
/** In the order of a `Quad`. */
const CORNERS = ['nw', 'ne', 'se', 'sw'];
/**
 * In screen units. The corners are converted before the circles are drawn, so the circles keep
 * their size at every zoom.
 */
const CORNER_RADIUS = 4;
const CENTER_RADIUS = 3;

/** Moves, scales, rotates, shears and distorts the selection with a single frame. */
export class FreeTransformTool extends GestureTool {
  /**
   * Set for the tool as a whole. A single drag can differ, because `modeFor` derives its mode from
   * the keys without writing it here.
   */
  mode: FreeTransformMode = 'free';
  /** Moves, scales and rotates as if Shift were held. */
  constrain = false;
  /** The distorted frame during a drag, in frame coordinates. */
  private quad: Quad | null = null;
  private bar: FreeTransformBar | null = null;

  override activate(): void {
    super.activate();
    this.selectWholeObjects();
    // Built on the first activation and kept. Later activations show the same bar again.
    this.bar ??= freeTransformBar(this.app, this);
    this.bar.show(true);
  }

  override deactivate(): void {
    super.deactivate();
    this.bar?.show(false);
  }

  /** Changes the mode. Distortion requires a selection that can be distorted. */
  setMode(mode: FreeTransformMode): void {
    // Going back to free mode is not checked, so the user can leave a distortion mode whatever is
    // selected.
    if (mode !== 'free' && !this.canDistort()) return;
    this.mode = mode;
    this.overlay();
  }

  /**
   * Handles and turning zones take precedence over the inside, so a handle can still be grabbed
   * where its reach extends into the frame.
   */
  partAt(event: ToolEvent): FramePart | 'inside' | null {
    const { editor, frame } = this;
    if (!editor || !frame) return null;
    const part = framePartAt(editor, frame, event, REACHES);
    if (part) return part;
    // Tested in frame coordinates, where a rotated frame is an upright rectangle.
    return pointInRect(toFramePoint(frame, event.x, event.y), frame) ? 'inside' : null;
  }

  override onHover(event: ToolEvent): void {
    const part = this.partAt(event);
    const isFree = this.mode === 'free';
    if (part === 'inside') this.setCursor('var(--cursor-move)');
    else if (part && isHandle(part) && (isFree || isCorner(part)))
      this.setCursor(resizeCursorFor(this.editor!, this.frame!, part));
    else this.setCursor(part && isFree && !isHandle(part) ? 'var(--cursor-rotate)' : 'default');
  }

  override onPointerDown(press: ToolEvent): void {
    const { editor, frame } = this;
    if (!editor) return;
    const part = this.partAt(press);
    // A press that hits no part changes the selection and starts no drag.
    if (!part || !frame) {
      this.selectAt(editor, press);
      return;
    }
    const mode = this.modeFor(part, press);
    if (part === 'inside') this.drag = this.move(editor, press);
    else if (mode !== 'free') {
      // In a distortion mode, side handles and turning zones do nothing. The selection may have
      // changed since the mode was set, so it is checked again, after the corner test so that
      // other parts cause no message.
      if (isCorner(part) && this.canDistort()) this.drag = this.distort(editor, press, frame, part, mode);
    } else if (isHandle(part)) this.drag = this.scale(editor, press, frame, part);
    else {
      const session = this.open('Rotate');
      this.drag = session && this.constrained(rotateObjects(editor, press, session, frame));
    }
  }

  override drawOverlay(...[context, editor, colors]: Parameters<OverlayPainter>): void {
    const { frame, quad } = this;
    if (!frame) return;
    // Both sources are in frame coordinates and in the same corner order, so one conversion to the
    // screen serves both.
    const corners = (quad ?? rectCorners(frame)).map(({ x, y }) => {
      const at = fromFramePoint(frame, x, y);
      return editor.view.toScreen(at.x, at.y);
    });
    const center = { x: (corners[0].x + corners[2].x) / 2, y: (corners[0].y + corners[2].y) / 2 };
    context.strokeStyle = colors.selection;
    context.fillStyle = '#ffffff';
    context.lineWidth = 1;
    context.setLineDash([]);
    context.beginPath();
    polygon(context, corners);
    context.stroke();
    // Starts a new path. Otherwise the next stroke would draw the outline a second time.
    context.beginPath();
    circle(context, center, CENTER_RADIUS);
    context.stroke();
    // A corner distorted with Mod leaves the mode at free, so `quad` is checked too. The frame
    // handles would not fit the distorted corners.
    if (this.mode === 'free' && !quad) {
      drawFrameHandles(context, editor, frame);
      return;
    }
    context.beginPath();
    for (const corner of corners) circle(context, corner, CORNER_RADIUS);
    context.fill();
    context.stroke();
  }

  /**
   * Computed anew on each access. Gestures therefore receive the frame from the press and measure
   * against it while the objects change.
   */
  private get frame(): Frame | null {
    return this.editor?.selectionFrame(false) ?? null;
  }

  /**
   * Returns the mode of a drag. In free mode, Mod distorts a corner, and Mod+Alt+Shift distorts in
   * perspective.
   */
  private modeFor(part: FramePart | 'inside', { mod, alt, shift }: ToolEvent): FreeTransformMode {
    // Mod has an effect in free mode and on corners. Otherwise the mode chosen in the bar applies.
    if (this.mode !== 'free' || !mod || !isCorner(part)) return this.mode;
    return alt && shift ? 'perspective' : 'distort';
  }

  /**
   * With `quietly`, no message appears. A drag needs this because it asks again on each movement
   * while Mod is held.
   */
  private canDistort(quietly = false): boolean {
    const { editor } = this;
    if (!editor || isDistortable(editor.doc, editor.topSelection())) return true;
    if (!quietly) this.app.notify('Distort works on paths. Type and images can only be transformed.');
    return false;
  }

  /** Selects the object under the pointer after a press outside the frame. */
  private selectAt(editor: Editor, event: ToolEvent): void {
    const hit = objectAt(editor, event);
    const target = hit && editor.selectionTarget(hit.id);
    // Shift toggles the object that was hit. Shift on an empty place keeps the selection, so a
    // missed click doesn't lose it.
    if (target) editor.select([target.id], { toggle: event.shift });
    else if (!event.shift) editor.clearSelection();
  }

  /**
   * Returns null if the change can't begin. Callers then have no gesture to run or nothing to
   * apply.
   */
  private open(label: string): TransformSession | null {
    return this.beginChange(() => new TransformSession(this.editor!, label));
  }

  /** Wraps a gesture so that Shift counts as held while `constrain` is on. */
  private constrained(gesture: Gesture): Gesture {
    return {
      ...gesture,
      move: event => gesture.move({ ...event, shift: event.shift || this.constrain }),
    };
  }

  private move(editor: Editor, press: ToolEvent): Gesture {
    let session: TransformSession | null = null;
    return this.constrained({
      move: event => {
        // The session opens once the pointer has really moved, so a plain click changes nothing.
        // From then on the threshold no longer counts, and the objects can be dragged back to
        // where they began.
        if (!session && !isDragged(editor, press, event)) return;
        session ??= this.open('Move');
        // Measured from the press, not from the previous event, so each call passes on the whole
        // movement.
        let [dx, dy] = [event.x - press.x, event.y - press.y];
        // The longer direction wins: (30, 10) becomes (30, 0). If both are equal, the movement is
        // vertical.
        if (event.shift) {
          if (Math.abs(dx) > Math.abs(dy)) dy = 0;
          else dx = 0;
        }
        session?.apply(translateMatrix(dx, dy));
        if (session) showDistance(editor, event, dx, dy);
      },
      end: () => session?.commit(),
      cancel: () => session?.cancel(),
    });
  }

  /**
   * Scales with a handle. Shears if a side handle is dragged along its edge, and distorts if Mod is held at a
   * corner.
   */
  private scale(editor: Editor, press: ToolEvent, frame: Frame, handle: HandleName): Gesture | null {
    const session = this.open('Scale');
    if (!session) return null;
    // The handle's place at the press. Adding the pointer's movement to it keeps the edge from
    // jumping if the handle was grabbed off its center: for a handle at (200, 200), a press at
    // (203, 201) and a pointer at (250, 220), the edge goes to (247, 219).
    const { dx: handleX, dy: handleY } = boundingBoxHandles(editor, frame)[handle];
    const snap = collectSnapPoints(editor, new Set(session.ids));
    let moved = false;
    let shearing = false;
    return this.constrained({
      move: event => {
        moved ||= isDragged(editor, press, event);
        if (!moved) return;
        // Mod during the drag turns scaling into distortion. The session must be canceled first,
        // because the distortion starts from the frame and objects as they were at the press. The
        // new gesture then receives the current event, so that the corner follows at once.
        if (event.mod && isCorner(handle) && this.canDistort(true)) {
          session.cancel();
          const mode = this.modeFor(handle, event);
          this.drag = this.distort(editor, press, frame, handle, mode);
          this.drag?.move(event);
          return;
        }
        const by = { x: event.x - press.x, y: event.y - press.y };
        // Stays true once set, so a shear doesn't change into scaling when the pointer turns back.
        shearing ||= !isCorner(handle) && (event.mod || runsAlong(frame, handle, by));
        if (shearing) {
          const { matrix, angle } = shearFrame(frame, handle, by, event.alt);
          session.apply(matrix);
          editor.feedback = { sx: event.sx, sy: event.sy, text: `Shear: ${roundTo(angle, 1)}°` };
          return;
        }
        const pointer = { x: handleX + by.x, y: handleY + by.y };
        const options = { fromCenter: event.alt, proportional: event.shift };
        const { matrix, w, h } = scaleFrameSnapped(editor, frame, handle, pointer, options, snap);
        session.apply(matrix);
        showSize(editor, event, { w, h });
      },
      end: () => session.commit(),
      cancel: () => session.cancel(),
    });
  }

  /** Distorts the frame and its paths by dragging a corner. */
  private distort(
    editor: Editor,
    press: ToolEvent,
    frame: Frame,
    handle: HandleName,
    mode: FreeTransformMode,
  ): Gesture | null {
    const { doc } = editor;
    const inPerspective = mode === 'perspective';
    const tx = this.beginChange(() => doc.begin(inPerspective ? 'Perspective Distort' : 'Free Distort'));
    if (!tx) return null;
    const paths = pathsToDistort(doc, editor.topSelection());
    // `perspectiveMap` checks this area against the horizon. It is measured once, before the paths
    // change.
    const reach = controlBounds(paths, frame);
    // Requires a corner handle. A side handle would give -1, which callers rule out with
    // `isCorner`.
    const corner = CORNERS.indexOf(handle);
    const start = rectCorners(frame);
    const from = toFramePoint(frame, press.x, press.y);
    const end = () => {
      this.quad = null;
    };
    this.quad = start;
    // Removes the size shown by a scaling that this distortion may have replaced.
    editor.feedback = null;
    return {
      move: event => {
        const to = toFramePoint(frame, event.x, event.y);
        const [dx, dy] = [to.x - from.x, to.y - from.y];
        const { x, y } = start[corner];
        // Both branches copy `start`, so each movement is added to the original corners.
        const quad = inPerspective
          ? perspectiveQuad(start, corner, dx, dy)
          : (start.with(corner, { x: x + dx, y: y + dy }) as unknown as Quad);
        // No mapping exists beyond the horizon. Keep the last state.
        const map = inPerspective ? perspectiveMap(frame, quad, reach) : bilinearMap(frame, quad);
        // Returns before `quad` is set, so the drawn frame and the paths keep matching.
        if (!map || !Number.isFinite(dx + dy)) return;
        this.quad = quad;
        distortPaths(doc, paths, map, frame);
      },
      end: () => {
        end();
        tx.commit();
      },
      cancel: () => {
        end();
        tx.cancel();
      },
    };
  }
}

const isHandle = (part: FramePart): part is HandleName => !part.startsWith('rotate-');

const isCorner = (part: FramePart | 'inside'): part is HandleName => CORNERS.includes(part);

/** Returns true if a side handle is dragged along its edge rather than away from it. */
function runsAlong(frame: Frame, handle: HandleName, by: Point): boolean {
  // Converted to the frame's axes, so that the edge's direction also holds for a rotated frame.
  // For the top handle, (40, 2) runs along the edge because 40 > 3, while (20, -40) doesn't
  // because 20 < 60.
  const { x, y } = toFramePoint(frame, by.x, by.y);
  const [along, across] = handle === 'n' || handle === 's' ? [x, y] : [y, x];
  return Math.abs(along) > 1.5 * Math.abs(across);
}

/** Shears a frame with a side handle. The opposite side stays in place, or the center with `fromCenter`. */
function shearFrame(
  frame: Frame,
  handle: HandleName,
  by: Point,
  fromCenter: boolean,
): { matrix: Matrix; angle: number } {
  const { x, y, w, h } = frame;
  const moved = toFramePoint(frame, by.x, by.y);
  const pivot = { x: x + w / 2, y: y + h / 2 };
  // `span` has a sign, which makes the dragged side follow the pointer on either side of the
  // pivot. The tiny substitute avoids dividing by zero in a frame without extent.
  const degrees = (way: number, span: number) => (Math.atan(way / (span || 1e-9)) * 180) / Math.PI;
  if (handle === 'n' || handle === 's') {
    const side = handle === 'n' ? y : y + h;
    // Mirrors the side at the center, which gives the opposite side. For a frame from 100 to 200
    // and its top handle, the pivot is 2 * 150 - 100 = 200 and the span -100. A movement of 20
    // gives about -11.3°, which shifts the top by 20 and the bottom by nothing.
    if (!fromCenter) pivot.y = 2 * pivot.y - side;
    const angle = degrees(moved.x, side - pivot.y);
    return { angle, matrix: frameMatrix(frame, skewMatrix(angle, 0, pivot.x, pivot.y)) };
  }
  const side = handle === 'w' ? x : x + w;
  if (!fromCenter) pivot.x = 2 * pivot.x - side;
  const angle = degrees(moved.y, side - pivot.x);
  return { angle, matrix: frameMatrix(frame, skewMatrix(0, angle, pivot.x, pivot.y)) };
}

function circle(context: CanvasRenderingContext2D, { x, y }: Point, radius: number): void {
  // Without this, a line would join the circle to the one before it in the same path.
  context.moveTo(x + radius, y);
  context.arc(x, y, radius, 0, 2 * Math.PI);
}
