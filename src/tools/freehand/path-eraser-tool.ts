import { newId } from '../../core/document/ids';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import { passedSamples, type ToolEvent } from '../../core/editor/tool-event';
import { applyLiveCorners } from '../../core/geometry/corners';
import type { Anchor, Point } from '../../core/geometry/types';
import { reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { reshapePath } from '../../editing/gestures/reshape-path';
import { keptAlong } from '../../editing/operations/path-pieces';
import { removeObject } from '../../editing/operations/selected-objects';
import { arrowheadsInRow } from '../../engines/paint/arrowheads';
import { isAtBox, selectedEditablePaths } from '../drawing/anchor-editing';
import { erasePathPieces } from './erase-path';

/** Radius of the eraser in screen pixels. */
const RADIUS = 6;

/** Erases the parts of selected paths that the pointer passes over. */
export class PathEraserTool extends GestureTool {
  override readonly pressesApart = true;
  override readonly drawsFreehand = true;

  override onPointerDown(press: ToolEvent): void {
    const { editor } = this;
    const tx = editor && this.beginChange(() => editor.doc.begin('Erase'));
    if (!tx) return;
    let last: Point = press;
    const move = (event: ToolEvent) => {
      const radius = hitTolerance(editor, reachOf(event, RADIUS));
      for (const sample of passedSamples(event)) {
        const passed = Math.hypot(sample.x - last.x, sample.y - last.y);
        for (const path of selectedEditablePaths(editor)) {
          if (!isAtBox(editor.doc, path, sample, passed + radius)) continue;
          const drawn = { anchors: applyLiveCorners(path.anchors, path.closed), closed: path.closed };
          const pieces = erasePathPieces(drawn, { from: last, to: sample, radius });
          if (pieces) leavePieces(editor, path, pieces);
        }
        last = sample;
      }
    };
    move(press);
    this.drag = { move, end: () => tx.commit(), cancel: () => tx.cancel() };
  }
}

/** Replaces a path by its remaining pieces and selects them. */
function leavePieces(editor: Editor, path: PathNode, pieces: readonly Anchor[][]): void {
  const { doc } = editor;
  const [first, ...others] = pieces;
  if (!first) {
    removeObject(editor, path.id);
    return;
  }
  const lookOf = (anchors: Anchor[], i: number) => {
    const heads = arrowheadsInRow(path, i, pieces.length);
    return { ...heads, ...keptAlong({ ...path, ...heads } as PathNode, { anchors, closed: false }) };
  };
  reshapePath(doc, path, first, { closed: false, ...lookOf(first, 0) });
  const parent = doc.parentOf(path.id)!;
  const index = parent.children!.indexOf(path.id) + 1;
  const added = others.map((anchors, i) => {
    const look = lookOf(anchors, i + 1);
    const piece = { ...path, id: newId('p'), anchors, closed: false, ...look } as PathNode;
    delete piece.shape;
    return doc.insert(piece, parent.id, index + i).id;
  });
  // The anchors have changed, so select whole paths.
  if (added.length || editor.anchors.has(path.id)) editor.select([path.id, ...added], { add: true });
}
