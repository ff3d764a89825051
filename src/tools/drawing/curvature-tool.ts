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
import type { Anchor, Point } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { layerColorOf } from '../../core/render/selection-outlines';
import { traceAnchors } from '../../core/render/trace-path';
import { offsetAnchor } from '../../editing/gestures/anchor-handles';
import { type Gesture, reachOf } from '../../editing/gestures/gesture';
import { newArtStyle } from '../../editing/gestures/new-art-style';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints } from '../../editing/gestures/snap-points';
import { selectedEditablePaths } from './anchor-editing';
import { cornerPoint } from './anchor-tools';
import { PathDrawingTool } from './path-drawing-tool';
import { END_REACH, isNear } from './path-ends';

/** The side of the square that marks where the next point would go, in screen pixels. */
const MARK = 6;

/** Draws a curve through the points that are clicked; the handles follow from where the points are. */
export class CurvatureTool extends PathDrawingTool {
  /** For each anchor of the path whether it is a corner. */
  corners: boolean[] = [];

  override onHover(event: ToolEvent): void {
    const { editor, path } = this;
    this.cursorPt = editor && path ? placeAt(editor, event, path.id) : event;
    if (path) this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, path } = this;
    if (!editor) return;
    const pressed = path ? null : this.pointOfSelection(editor, event);
    if (path) this.drag = this.pressPath(editor, path, event);
    else if (pressed) {
      this.finish();
      if (this.open('Curvature')) this.drag = this.movePoint(editor, pressed.path, pressed.index);
    } else {
      this.finish();
      this.drag = editor.canDrawInTarget() ? this.startPath(editor, event) : null;
    }
    this.overlay();
  }

  /** Makes a corner of the point that was clicked, or a smooth one again. */
  override onDoubleClick(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const pressed = this.path ? null : this.pointOfSelection(editor, event);
    const path = this.path ?? pressed?.path;
    if (!path) return;
    const corners = pressed ? path.anchors.map(isCorner) : this.cornersOf(path);
    const at = pressed?.index ?? this.pointAt(editor, path, event);
    const index = at < 0 ? corners.length - 1 : at;
    const changed = corners.with(index, !corners[index]);
    const anchors = bentAnew(path, path.anchors, changed, index);
    this.beginChange(() => editor.doc.transact('Curvature', () => reshapePath(editor.doc, path, anchors)));
    if (!pressed) this.corners = changed;
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    const { path, cursorPt } = this;
    if (!path || !cursorPt || this.drag) return;
    const points = [...path.anchors, makeAnchor(cursorPt.x, cursorPt.y)];
    const curve = throughPoints(points, [...this.cornersOf(path), false], false);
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
    const { x, y } = placeAt(editor, event);
    const path = createPath([makeAnchor(x, y)], false, newArtStyle(editor));
    this.pathId = editor.insertDrawn(path);
    this.corners = [event.alt];
    editor.selectAnchors(path.id, [0]);
    return this.moveDrawnPoint(editor, 0);
  }

  /** Closes the path, takes one of its points, or adds another one. */
  private pressPath(editor: Editor, path: PathNode, event: ToolEvent): Gesture | null {
    if (!this.open('Curvature')) return null;
    const { doc } = editor;
    const { anchors } = path;
    const corners = this.cornersOf(path);
    if (anchors.length > 2 && isNear(editor, event, anchors[0], reachOf(event, END_REACH))) {
      reshapePath(doc, path, throughPoints(anchors, corners, true), { closed: true });
      editor.select([path.id]);
      this.close();
      return null;
    }
    let index = this.pointAt(editor, path, event);
    if (index < 0) {
      index = anchors.length;
      this.corners = [...corners, event.alt];
      const { x, y } = placeAt(editor, event, path.id);
      const points = [...anchors, makeAnchor(x, y)];
      reshapePath(doc, path, throughPoints(points, this.corners, false));
    }
    editor.selectAnchors(path.id, [index]);
    return this.moveDrawnPoint(editor, index);
  }

  private moveDrawnPoint(editor: Editor, index: number): Gesture {
    return {
      move: event => {
        const { path } = this;
        if (!path || !Number.isFinite(event.x + event.y)) return;
        const { x, y } = placeAt(editor, event, path.id);
        const points = path.anchors.with(index, { ...path.anchors[index], x, y });
        reshapePath(editor.doc, path, throughPoints(points, this.cornersOf(path), false));
      },
      end: () => this.close(),
      cancel: () => this.tx?.cancel(),
    };
  }

  /** Moves a point of a path that is done, and bends anew what its curve went through by itself. */
  private movePoint(editor: Editor, path: PathNode, index: number): Gesture {
    const { x, y } = path.anchors[index];
    const corners = path.anchors.map(isCorner);
    return {
      move: event => {
        if (!Number.isFinite(event.x + event.y)) return;
        const to = placeAt(editor, event, path.id);
        const moved = offsetAnchor(path.anchors[index], to.x - x, to.y - y);
        const anchors = path.anchors.with(index, moved);
        reshapePath(editor.doc, path, bentAnew(path, anchors, corners));
      },
      end: () => this.close(),
      cancel: () => this.tx?.cancel(),
    };
  }

  /** The point of a selected path that the pointer is at. */
  private pointOfSelection(editor: Editor, event: ToolEvent): { path: PathNode; index: number } | null {
    for (const path of selectedEditablePaths(editor)) {
      const index = this.pointAt(editor, path, event);
      if (index >= 0) return { path, index };
    }
    return null;
  }

  private pointAt(editor: Editor, { anchors }: PathNode, event: ToolEvent): number {
    return anchors.findIndex(anchor => isNear(editor, event, anchor, reachOf(event, END_REACH)));
  }

  /** The corners in step with the path, which undo or other tools may have changed. */
  private cornersOf({ anchors }: PathNode): boolean[] {
    if (this.corners.length !== anchors.length) {
      this.corners = anchors.map((anchor, i) => this.corners[i] ?? (anchors.length > 1 && isCorner(anchor)));
    }
    return this.corners;
  }
}

const isCorner = (anchor: Anchor) => !hasInHandle(anchor) && !hasOutHandle(anchor);

/** Where a point goes: to what attracts, but for the path that it belongs to. */
function placeAt(editor: Editor, event: Point, pathId?: string): Point {
  const { x, y } = snapPoint(
    editor,
    event.x,
    event.y,
    collectSnapPoints(editor, new Set(pathId && [pathId])),
  );
  return { x, y };
}

/**
 * The anchors of a path after some of them have changed: those whose handles followed from where the points are, and the
 * one that `turned` names, get new ones. Handles that somebody has set by hand stay.
 */
function bentAnew(
  { anchors: before, closed }: PathNode,
  anchors: readonly Anchor[],
  corners: readonly boolean[],
  turned = -1,
): Anchor[] {
  const [own, bent] = [
    throughPoints(before, before.map(isCorner), closed),
    throughPoints(anchors, corners, closed),
  ];
  const isOwn = (a: Anchor, b: Anchor) =>
    Math.hypot(a.ix - b.ix, a.iy - b.iy) + Math.hypot(a.ox - b.ox, a.oy - b.oy) < 1e-3;
  return anchors.map((anchor, i) => (i === turned || isOwn(before[i], own[i]) ? bent[i] : anchor));
}

/** The anchors of a curve through points, which bends at the corners. */
function throughPoints(points: readonly Anchor[], corners: readonly boolean[], closed: boolean): Anchor[] {
  const bare = points.map(cornerPoint);
  return bare.map((anchor, i) => (corners[i] ? anchor : smoothAnchor(bare, i, closed)));
}
