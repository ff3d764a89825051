import { createPath } from '../../core/document/create-node';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyLiveCorners } from '../../core/geometry/corners';
import { cubicPoint, nearestOnSubpath, segmentAt } from '../../core/geometry/curves';
import { anchorOnOutline } from '../../core/geometry/insert-on-outline';
import type { Anchor, Point } from '../../core/geometry/types';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { reachOf } from '../../editing/gestures/gesture';
import { Tool } from '../../editing/gestures/tool';
import { lookOf } from '../../editing/operations/results';
import { cutStroke } from '../../engines/brushes/cut-stroke';
import { editablePathsNear } from '../../tools/drawing/anchor-editing';
import { splitPathAt } from './split-path';

/** A position on a path as it is drawn. */
interface Pick extends Point {
  path: PathNode;
}

/** Cuts a path at the clicked position. */
export class ScissorsTool extends Tool {
  override readonly selectionMode = 'direct';
  override readonly pressesApart = true;
  /** The position that a click would cut. */
  private place: Point | null = null;

  override deactivate(): void {
    this.place = null;
  }

  override onHover(event: ToolEvent): void {
    const place = this.editor && pick(this.editor, event);
    if (!place && !this.place) return;
    this.place = place;
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const place = pick(editor, event);
    this.place = null;
    if (!place) {
      this.app.notify('Click on a path segment or anchor point to split it.');
      return;
    }
    const { path } = place;
    const { anchors, index } = anchorOnOutline(path.anchors, path.closed, place);
    const pieces = splitPathAt(anchors, path.closed, index, 0);
    if (!pieces) this.app.notify('Cannot split an open path at its endpoint.');
    else
      this.beginChange(() =>
        this.split(
          editor,
          path,
          pieces.map(({ anchors }) => anchors),
        ),
      );
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    if (!this.place) return;
    const [context, { view }] = overlay;
    const { x, y } = view.toScreen(this.place.x, this.place.y);
    context.save();
    context.fillStyle = '#ffffff';
    context.strokeStyle = '#4f80ff';
    context.lineWidth = 1;
    context.beginPath();
    context.arc(x, y, 4, 0, 2 * Math.PI);
    context.fill();
    context.stroke();
    context.restore();
  }

  private split(editor: Editor, path: PathNode, pieces: readonly Anchor[][]): void {
    const { doc } = editor;
    doc.transact('Split Path', () => {
      const parent = doc.parentOf(path.id)!;
      const index = parent.children!.indexOf(path.id);
      const look = lookOf(path) as Partial<PathNode>;
      doc.remove(path.id);
      const made = pieces.map((anchors, i) => {
        const drawn = { anchors: applyLiveCorners(anchors, false), closed: false };
        const own = cutStroke(path, drawn) as Partial<PathNode>;
        const id = i ? {} : { id: path.id };
        return { node: createPath(anchors, false, {}, { ...look, ...own, ...id }), descendants: [] };
      });
      const [first, second] = doc.insertAll(made, parent.id, index).map(({ id }) => id);
      editor.selectAnchors(first, second ? [pieces[0].length - 1] : [0, pieces[0].length - 1]);
      if (second) editor.selectAnchors(second, [0], { add: true });
    });
  }
}

/** Returns the nearest position on a path within reach of the pointer. */
function pick(editor: Editor, event: ToolEvent): Pick | null {
  const { x, y } = event;
  let nearest = hitTolerance(editor, reachOf(event, 6));
  const besideAnchor = nearest / 2;
  let found: Pick | null = null;
  for (const path of editablePathsNear(editor, event, nearest / editor.view.unit)) {
    if (path.anchors.length < 2) continue;
    const anchors = applyLiveCorners(path.anchors, path.closed);
    const place = nearestOnSubpath(anchors, path.closed, x, y);
    if (!place || place.d > nearest || (found && place.d === nearest)) continue;
    nearest = place.d;
    const segment = segmentAt(anchors, place.index);
    // Near an anchor, cut exactly there. Otherwise a tiny piece would be left over.
    const isBeside = (end: Point) => Math.hypot(end.x - x, end.y - y) <= besideAnchor;
    const t = [0, 1].find(end => isBeside(cubicPoint(segment, end))) ?? place.t;
    found = { ...cubicPoint(segment, t), path };
  }
  return found;
}
