/*
 * Slices the shapes that a finished stroke reaches and replaces them by their pieces. The base
 * class collects and queues the strokes; finish selects the operands, sends them to the engine
 * with the cut, and translates the owners of the results before the document changes.
 */
import { pointsBounds } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { isOpenUnfilledPath } from '../../editing/operations/engine-shapes';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { editPaths } from '../commands/edit-paths';
import { piecesOf, replaceByPieces } from '../commands/pieces';
import { drawDocPolyline } from '../tool-support';
import { EngineStrokeTool, type HandStroke, strokeAnchors } from './engine-stroke-tool';
import { operandsInRect } from './targets';

/** Cuts shapes along a freehand line. */
export class KnifeTool extends EngineStrokeTool {
  protected override drawStroke(
    context: CanvasRenderingContext2D,
    editor: Editor,
    { points }: HandStroke,
  ): void {
    drawDocPolyline(context, editor, points, '#e5484d', 1.25);
  }

  protected override async finish(editor: Editor, stroke: HandStroke): Promise<void> {
    const { points } = stroke;
    // A click without movement has one point and cuts nothing.
    if (points.length < 2) return;
    const reached = await operandsInRect(editor, pointsBounds(points));
    // Lines aren't cut, not even in a live group whose shapes are.
    const operands = reached.filter(({ node }) => !isOpenUnfilledPath(node));
    if (!operands.length) return;
    // The cut is an open line within 1.5 screen pixels of the stroke. With only two points, as
    // after an Alt drag, it is exactly straight.
    const cut = { subpaths: [{ anchors: strokeAnchors(editor, stroke, 1.5), closed: false }], string: true };
    await editPaths(this.app, editor, {
      label: 'Knife',
      sources: operands.map(({ source }) => source),
      compute: () => runGeometry(GeomOp.SLICE_EACH, [...operands.map(({ shape }) => shape), cut]),
      isWanted: () => this.queue.has(stroke),
      apply(results) {
        // The engine counts owners among the operands, but piecesOf gets the longer list. If
        // reached is A, a line and C, the operands are A and C, and owner 1 becomes 2.
        const owned = results.map(result => ({ ...result, owner: reached.indexOf(operands[result.owner]) }));
        return replaceByPieces(editor, piecesOf(editor.doc, reached, owned));
      },
    });
  }
}
