/*
 * Draws a path by its points alone and recalculates the handles after each edit from the positions
 * and a corner flag per point. A press opens a transaction and then starts a path, closes it, adds
 * a point or picks up an existing one. Unless the path was closed, the press returns a gesture
 * that moves the point and commits when it ends. `corners` runs parallel to the anchors, and
 * `cornersOf` brings it back in line when their number has changed. The preview uses the same
 * `throughPoints` calculation as the edits.
 */
import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import {
  hasInHandle,
  hasOutHandle,
  makeAnchor,
  smoothAnchor,
  transformAnchors,
} from '../../core/geometry/curves';
import type { Anchor } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { layerColorOf } from '../../core/render/selection-outlines';
import { traceAnchors } from '../../core/render/trace-path';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import { newArtStyle } from '../../editing/gestures/new-art-style';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { cornerPoint } from './anchor-tools';
import { PathDrawingTool } from './path-drawing-tool';
import { END_REACH, isNear } from './path-ends';

/** Size of the square at the position of the next point, in screen pixels. */
const MARK = 6;

/** Draws a smooth curve through the clicked points. The handles are calculated. */
export class CurvatureTool extends PathDrawingTool {
  /** For each anchor, true if it is a corner. */
  corners: boolean[] = [];

  override onHover(event: ToolEvent): void {
    this.cursorPt = event;
    if (this.path) this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, path } = this;
    if (!editor) return;
    if (path) this.drag = this.pressPath(editor, path, event);
    else {
      // Clears the id and corners left from the last path, which are kept after closing. It has to
      // run before `startPath` sets new ones.
      this.finish();
      this.drag = editor.canDrawInTarget() ? this.startPath(editor, event) : null;
    }
    this.overlay();
  }

  /** Converts a clicked point between corner and smooth. */
  override onDoubleClick(event: ToolEvent): void {
    const { editor, path } = this;
    if (!editor || !path) return;
    const corners = this.cornersOf(path);
    const at = this.pointAt(editor, path, event);
    // If no point is near the pointer, the last point is converted.
    const index = at < 0 ? corners.length - 1 : at;
    this.corners = corners.with(index, !corners[index]);
    const anchors = throughPoints(path.anchors, this.corners, false);
    this.beginChange(() => editor.doc.transact('Curvature', () => reshapePath(editor.doc, path, anchors)));
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    const { path, cursorPt } = this;
    // During a drag the gesture reshapes the path itself, so no preview is needed.
    if (!path || !cursorPt || this.drag) return;
    // The pointer counts as one more smooth point, so the preview also shows how the handles of
    // the existing points would change.
    const points = [...path.anchors, makeAnchor(cursorPt.x, cursorPt.y)];
    const curve = throughPoints(points, [...this.cornersOf(path), false], false);
    // The curve is converted to screen coordinates first, so that the line width and the square
    // don't scale with the zoom.
    const seen = transformAnchors(curve, editor.view.matrix);
    const { x, y } = seen.at(-1)!;
    context.strokeStyle = layerColorOf(editor, path.id);
    context.lineWidth = 1;
    context.setLineDash([]);
    context.beginPath();
    traceAnchors(context, seen, false);
    context.rect(x - MARK / 2, y - MARK / 2, MARK, MARK);
    context.stroke();
  }

  protected override finish(): void {
    super.finish();
    this.corners = [];
  }

  private startPath(editor: Editor, event: ToolEvent): Gesture | null {
    if (!this.open('Curvature')) return null;
    const path = createPath([makeAnchor(event.x, event.y)], false, newArtStyle(editor));
    this.pathId = editor.insertDrawn(path);
    // A single point has no handles that could tell a corner from a smooth point, so the choice
    // made with Alt is recorded here.
    this.corners = [event.alt];
    editor.selectAnchors(path.id, [0]);
    return this.moveDrawnPoint(editor, 0);
  }

  /** Closes the path, starts to move a point, or adds a new one. */
  private pressPath(editor: Editor, path: PathNode, event: ToolEvent): Gesture | null {
    if (!this.open('Curvature')) return null;
    const { doc } = editor;
    const { anchors } = path;
    const corners = this.cornersOf(path);
    // Tested before `pointAt`, so that pressing the first point closes the path instead of moving
    // it. With only one or two points, the press moves it.
    if (anchors.length > 2 && isNear(editor, event, anchors[0], reachOf(event, END_REACH))) {
      reshapePath(doc, path, throughPoints(anchors, corners, true), { closed: true });
      editor.select([path.id]);
      // No gesture follows, so the transaction is committed right away.
      this.close();
      return null;
    }
    let index = this.pointAt(editor, path, event);
    if (index < 0) {
      index = anchors.length;
      // Extended together with the anchors. Otherwise `cornersOf` would find different lengths and
      // guess the flag of the new point from its handles.
      this.corners = [...corners, event.alt];
      const points = [...anchors, makeAnchor(event.x, event.y)];
      reshapePath(doc, path, throughPoints(points, this.corners, false));
    }
    editor.selectAnchors(path.id, [index]);
    return this.moveDrawnPoint(editor, index);
  }

  private moveDrawnPoint(editor: Editor, index: number): Gesture {
    return {
      move: ({ x, y }) => {
        const { path } = this;
        // One check covers both coordinates, because the sum isn't finite if either of them isn't.
        if (!path || !Number.isFinite(x + y)) return;
        const points = path.anchors.with(index, { ...path.anchors[index], x, y });
        // Recalculates the whole path, since the handles of neighboring points depend on the moved
        // one too.
        reshapePath(editor.doc, path, throughPoints(points, this.cornersOf(path), false));
      },
      end: () => this.close(),
      cancel: () => this.tx?.cancel(),
    };
  }

  private pointAt(editor: Editor, { anchors }: PathNode, event: ToolEvent): number {
    return anchors.findIndex(anchor => isNear(editor, event, anchor, reachOf(event, END_REACH)));
  }

  /** Returns the corners, updated if undo or another tool has changed the path. */
  private cornersOf({ anchors }: PathNode): boolean[] {
    if (this.corners.length !== anchors.length) {
      // Known flags are kept by index, surplus ones dropped and missing ones read from the
      // handles. With the flags [true, false] and three anchors, only the third is examined. A
      // lone anchor without a flag counts as smooth.
      this.corners = anchors.map((anchor, i) => this.corners[i] ?? (anchors.length > 1 && isCorner(anchor)));
    }
    return this.corners;
  }
}

const isCorner = (anchor: Anchor) => !hasInHandle(anchor) && !hasOutHandle(anchor);

/** Returns the anchors of a smooth curve through the points, with the given corners. */
function throughPoints(points: readonly Anchor[], corners: readonly boolean[], closed: boolean): Anchor[] {
  // Old handles are dropped first, so the result depends only on positions and flags and repeated
  // edits don't add up.
  const bare = points.map(cornerPoint);
  return bare.map((anchor, i) => (corners[i] ? anchor : smoothAnchor(bare, i, closed)));
}
