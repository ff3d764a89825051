import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { constrainAngle, constrainTo45, hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { hasOutHandle, makeAnchor, nearestOnSubpath } from '../../core/geometry/curves';
import type { Anchor, Point } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { drawHandleLine } from '../../core/render/overlay-batch';
import { layerColorOf } from '../../core/render/selection-outlines';
import {
  ANCHOR_REACH,
  type AnchorHit,
  anchorHandleAt,
  offsetAnchor,
} from '../../editing/gestures/anchor-handles';
import { type Gesture, isDragged, reachOf } from '../../editing/gestures/gesture';
import { newArtStyle } from '../../editing/gestures/new-art-style';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { snapAlong, snapHandle, snapPoint } from '../../editing/gestures/snap';
import { collectSnapPoints } from '../../editing/gestures/snap-points';
import { joinInto } from '../../editing/operations/join-paths';
import {
  addAnchorPoint,
  deleteAnchorPoint,
  isAtBox,
  type PathPlace,
  selectedEditablePaths,
} from './anchor-editing';
import { PathDrawingTool } from './path-drawing-tool';
import { END_REACH, findOpenPathEnd, isNear, type PathEnd } from './path-ends';

/**
 * How a drag changes the handles of an anchor: `new` and `existing` pull out both, `convert` only the
 * outgoing one. `closing` shapes the incoming segment.
 */
type Pull = 'new' | 'existing' | 'convert' | 'closing';

/** Distance at which a press starts to pull out handles, in screen pixels. */
const PULL_THRESHOLD = 2;
/** Maximum distance between points that were snapped together. */
const SAME_PLACE = 1e-6;

/** Draws paths point by point. A click adds a corner point, a drag a smooth point. */
export class PenTool extends PathDrawingTool {
  static override readonly id: string = 'pen';
  static override readonly label: string = 'Pen Tool';
  static override readonly shortcut: string = 'P';
  static override readonly icon: string = 'tool-pen';
  static override readonly hint: string =
    'Click to add a corner point | Drag to add a smooth point | Click the first point to close | ' +
    'Enter or Esc to finish';

  override onHover(event: ToolEvent): void {
    const { editor, path } = this;
    if (!editor) return;
    this.cursorPt = path ? this.placeOf(editor, path, event) : event;
    this.setCursor(`var(--cursor-pen${this.cursorSuffix(editor, path, event)})`);
    if (path) this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    if (event.mod) {
      this.finish();
      return;
    }
    this.drag = this.convertPoint(editor, event);
    if (this.drag) return;
    const { path } = this;
    if (path) this.drag = this.addPoint(editor, path, event);
    else {
      this.finish();
      this.drag = this.startPath(editor, event);
    }
    this.overlay();
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    const { path, cursorPt } = this;
    if (!path) return;
    const last = path.anchors.at(-1)!;
    const color = layerColorOf(editor, path.id);
    const from = editor.view.toScreen(last.x, last.y);
    const handle = editor.view.toScreen(last.ox, last.oy);
    // The outgoing handle of the last anchor is drawn here, because it has no segment yet and is otherwise
    // hidden.
    if (hasOutHandle(last)) drawHandleLine(context, from.x, from.y, handle.x, handle.y, color);
    if (!cursorPt || this.drag) return;
    const to = editor.view.toScreen(cursorPt.x, cursorPt.y);
    context.strokeStyle = color;
    context.lineWidth = 1;
    context.setLineDash([]);
    context.beginPath();
    context.moveTo(from.x, from.y);
    context.bezierCurveTo(handle.x, handle.y, to.x, to.y, to.x, to.y);
    context.stroke();
  }

  private cursorSuffix(editor: Editor, path: PathNode | null, event: ToolEvent): string {
    if (event.alt && handleAt(editor, event)) return '-convert';
    if (path) {
      const { anchors } = path;
      if (isNear(editor, event, anchors.at(-1)!)) return '-convert';
      if (anchors.length > 1 && (isNear(editor, event, anchors[0]) || this.isSnappedTo(anchors[0])))
        return '-close';
    }
    if (findOpenPathEnd(editor, event.sx, event.sy, path?.id ?? null)) return '-continue';
    if (path || !this.editsSelection(event)) return '';
    if (handleAt(editor, event, false)) return '-minus';
    return segmentAtPointer(editor, event) ? '-plus' : '';
  }

  /** Returns true if a click on a selected path adds or deletes an anchor instead of starting a new path. */
  private editsSelection({ shift }: ToolEvent): boolean {
    return this.app.prefs.get('autoAddDelete') && !shift;
  }

  /** Returns the position of the next point. Shift constrains its direction from the last one. */
  private placeOf(editor: Editor, { id, anchors }: PathNode, event: ToolEvent): Point {
    const last = anchors.at(-1)!;
    const free = event.shift ? this.constrained(last, event) : event;
    const snapped = snapPoint(editor, free.x, free.y, collectSnapPoints(editor, new Set([id])));
    const { x, y } = event.shift
      ? snapAlong(free, { x: free.x - last.x, y: free.y - last.y }, snapped)
      : snapped;
    return { x, y };
  }

  /** Returns true if snapping moves the next point onto the anchor, even if the pointer isn't there. */
  private isSnappedTo({ x, y }: Anchor): boolean {
    const { cursorPt } = this;
    return !!cursorPt && Math.hypot(cursorPt.x - x, cursorPt.y - y) < SAME_PLACE;
  }

  private constrained(from: Point, { x, y }: Point): Point {
    return constrainTo45(from.x, from.y, x, y, constrainAngle(this.app));
  }

  /** With Alt, edits an anchor or handle of a selected path with the Anchor Point tool. */
  private convertPoint(editor: Editor, event: ToolEvent): Gesture | null {
    const hit = event.alt && handleAt(editor, event);
    const tool = this.app.getTool('anchor-point');
    if (!hit || !tool) return null;
    // At the last point of the drawn path, Alt pulls out the handle of the next segment instead.
    const { path, index, part } = hit;
    if (path.id === this.pathId && index === path.anchors.length - 1 && part !== 'in') return null;
    tool.onPointerDown(event);
    return {
      move: at => tool.onPointerMove(at),
      end: at => {
        tool.onPointerUp(at);
        const drawn = this.pathId === null ? undefined : editor.doc.get(this.pathId);
        if (drawn?.type === 'path' && !editor.selection.has(drawn.id))
          editor.selectAnchors(drawn.id, [drawn.anchors.length - 1]);
      },
      cancel: () => tool.cancel(),
    };
  }

  /** Handles a press while no path is being drawn. */
  private startPath(editor: Editor, event: ToolEvent): Gesture | null {
    const found = findOpenPathEnd(editor, event.sx, event.sy, null, reachOf(event, END_REACH));
    if (found) return this.continuePath(editor, found, event);
    if (this.editsSelection(event) && this.editSelection(editor, event)) return null;
    if (!this.mayDraw(editor)) return null;
    const { x, y } = snapPoint(editor, event.x, event.y, collectSnapPoints(editor));
    if (!this.open('Pen')) return null;
    const path = createPath([makeAnchor(x, y)], false, newArtStyle(editor));
    this.pathId = editor.insertDrawn(path);
    editor.selectAnchors(path.id, [0]);
    return this.pullHandles(editor, 'new', 0, { x, y });
  }

  private continuePath(editor: Editor, { path, end }: PathEnd, event: ToolEvent): Gesture | null {
    if (!this.open('Pen')) return null;
    // Reverses the path. Arrowheads stay at the same points.
    if (end === 'start') joinInto(editor, path, [{ path, reversed: true }]);
    const last = path.anchors.length - 1;
    this.pathId = path.id;
    editor.selectAnchors(path.id, [last]);
    return this.pullHandles(editor, 'existing', last, event);
  }

  /**
   * Deletes the pressed anchor of a selected path, or adds one to its outline. Returns false if there is
   * neither.
   */
  private editSelection(editor: Editor, event: ToolEvent): boolean {
    const hit = handleAt(editor, event, false);
    const place = hit ? null : segmentAtPointer(editor, event);
    if (hit) this.beginChange(() => deleteAnchorPoint(editor, hit.path, hit.index));
    if (place) this.beginChange(() => addAnchorPoint(editor, place.path, place));
    return !!hit || !!place;
  }

  /** Handles a press while a path is being drawn: closes it, joins another path or adds a point. */
  private addPoint(editor: Editor, path: PathNode, event: ToolEvent): Gesture | null {
    if (!this.open('Pen')) return null;
    const { doc } = editor;
    const { anchors } = path;
    const reach = reachOf(event, END_REACH);
    const last = anchors.length - 1;
    this.cursorPt = this.placeOf(editor, path, event);
    if (last > 0 && (isNear(editor, event, anchors[0], reach) || this.isSnappedTo(anchors[0]))) {
      reshapePath(doc, path, anchors, { closed: true });
      return this.pullHandles(editor, 'closing', 0, anchors[0]);
    }
    if (isNear(editor, event, anchors[last], reach)) {
      const { x, y } = anchors[last];
      if (hasOutHandle(anchors[last]))
        reshapePath(doc, path, anchors.with(last, { ...anchors[last], ox: x, oy: y }));
      return this.pullHandles(editor, 'convert', last, { x, y });
    }
    const other = findOpenPathEnd(editor, event.sx, event.sy, path.id, reach);
    if (other) return this.joinPath(editor, path, other);
    const { x, y } = this.cursorPt;
    reshapePath(doc, path, [...anchors, makeAnchor(x, y)]);
    editor.selectAnchors(path.id, [last + 1]);
    return this.pullHandles(editor, 'new', last + 1, { x, y });
  }

  /** Joins another path at the pressed end. */
  private joinPath(editor: Editor, path: PathNode, { path: other, end }: PathEnd): Gesture {
    joinInto(editor, path, [
      { path, reversed: false },
      { path: other, reversed: end === 'end' },
    ]);
    const { anchors } = editor.doc.get(path.id) as PathNode;
    const index = anchors.length - other.anchors.length;
    editor.selectAnchors(path.id, [index]);
    return this.pullHandles(editor, 'closing', index, anchors[index]);
  }

  /**
   * Creates a gesture that pulls out the handles of an anchor. With Space held, it moves the anchor instead.
   */
  private pullHandles(editor: Editor, pull: Pull, index: number, start: Point): Gesture {
    const { doc } = editor;
    const id = this.pathId!;
    let from = { x: start.x, y: start.y };
    let last: Point | null = null;
    let pulling = false;
    const change = (edit: (anchor: Anchor) => Anchor) => {
      const path = doc.get(id);
      if (path?.type === 'path') reshapePath(doc, path, path.anchors.with(index, edit(path.anchors[index])));
    };
    return {
      move: event => {
        if (!Number.isFinite(event.x + event.y)) return;
        const [dx, dy] = last ? [event.x - last.x, event.y - last.y] : [0, 0];
        last = event;
        if (this.app.input.spaceDown && (pull === 'new' || pull === 'convert')) {
          from = { x: from.x + dx, y: from.y + dy };
          change(anchor => offsetAnchor(anchor, dx, dy));
          return;
        }
        pulling ||= isDragged(editor, from, event, PULL_THRESHOLD);
        if (pulling)
          change(anchor =>
            pulled(
              anchor,
              pull,
              event.shift ? this.constrained(from, event) : snapHandle(editor, event),
              event.alt,
            ),
          );
      },
      end: () => {
        if (pull === 'closing') {
          const path = doc.get(id);
          // A path joined to another one is finished, although it is still open.
          if (path?.type === 'path' && !path.closed) this.pathId = null;
          editor.select([id]);
        }
        this.close();
      },
      cancel: () => this.tx?.cancel(),
    };
  }
}

/** Returns an anchor with its handles pulled to a point. With `alone`, only one handle moves. */
function pulled(anchor: Anchor, pull: Pull, { x, y }: Point, alone: boolean): Anchor {
  const ahead = { ox: x, oy: y };
  const behind = { ix: 2 * anchor.x - x, iy: 2 * anchor.y - y };
  if (pull === 'closing') return { ...anchor, ...behind, ...(!alone && ahead) };
  return { ...anchor, ...ahead, ...(pull !== 'convert' && !alone && behind) };
}

/** Returns the anchor or handle of a selected path at the pointer. */
function handleAt(editor: Editor, event: ToolEvent, handles = true): AnchorHit | null {
  const reach = reachOf(event, ANCHOR_REACH);
  return anchorHandleAt(editor, event.sx, event.sy, selectedEditablePaths(editor), { handles, reach });
}

/** Returns the position on the outline of a selected path at the pointer. */
function segmentAtPointer(editor: Editor, event: ToolEvent): (PathPlace & { path: PathNode }) | null {
  const tolerance = hitTolerance(editor, reachOf(event, 4));
  for (const path of selectedEditablePaths(editor)) {
    if (!isAtBox(editor.doc, path, event, tolerance)) continue;
    const place = nearestOnSubpath(path.anchors, path.closed, event.x, event.y);
    if (place && place.d < tolerance) return { ...place, path };
  }
  return null;
}
