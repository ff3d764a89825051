/*
 * Subtracts the area of each finished stroke from the objects it reaches and replaces them by what
 * is left. The stroke's bounds select the operands, erasable turns them into shapes for the
 * engine, and resultsOf maps the engine's answers back to the operands. Only then does the apply
 * step change the document and return the ids for the new selection.
 */
import { containsRect, inflateRect, pointsBounds } from '../../core/bounds/rects';
import type { Editor } from '../../core/editor/editor';
import { subpathsBounds } from '../../core/geometry/curves';
import { roundedRectAnchors } from '../../core/geometry/shapes';
import type { Rect, Subpath } from '../../core/geometry/types';
import { tracedPath } from '../../core/render/trace-path';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import { editPaths } from '../commands/edit-paths';
import type { Operand } from '../commands/operands';
import { piecesOf, replaceByPieces } from '../commands/pieces';
import { drawDocPath } from '../tool-support';
import { BrushSizeTool } from './brush-size-tool';
import type { HandStroke } from './engine-stroke-tool';
import { erasable } from './erase-frames';
import { operandsInRect } from './targets';

const RED = '#e5484d';

/** Erases parts of paths under the brush, or in a rectangle. */
export class EraserTool extends BrushSizeTool {
  protected override readonly sizePref = 'eraserSize';

  protected override brushColor(): string {
    return RED;
  }

  protected override drawStroke(context: CanvasRenderingContext2D, editor: Editor, stroke: HandStroke): void {
    if (stroke.onlyEnds) {
      const rectangle = tracedPath([rectangleOf(pointsBounds(stroke.points))]);
      drawDocPath(context, editor, rectangle, { line: RED, fill: 'rgba(229, 72, 77, 0.45)' });
    } else super.drawStroke(context, editor, stroke);
  }

  protected override async finish(editor: Editor, stroke: HandStroke): Promise<void> {
    const { doc } = editor;
    // Read before anything is awaited or replaced, because the apply step depends on whether
    // something was selected when the erasing started.
    const hadSelection = editor.hasSelection();
    // The brush reaches half its size beyond the points: at size 20, points from x = 0 to 100
    // cover -10 to 110. A rectangle already ends at its corners and needs no margin.
    const area = inflateRect(pointsBounds(stroke.points), stroke.onlyEnds ? 0 : this.size / 2);
    const operands = await operandsInRect(editor, area);
    if (!operands.length) return;
    await editPaths(this.app, editor, {
      label: 'Erase',
      sources: operands.map(({ source }) => source),
      compute: async () => {
        const subpaths = stroke.onlyEnds ? [rectangleOf(area)] : await this.brushOutline(editor, stroke);
        const { shapes, resultsOf } = erasable(doc, operands);
        // The erasing shape goes last, so that the owner indexes in the answers still match the
        // list from erasable.
        const answers = await runGeometry(GeomOp.SUBTRACT_EACH, [...shapes, { subpaths, filled: true }]);
        return resultsOf(answers);
      },
      isWanted: () => this.queue.has(stroke),
      apply(results) {
        // The engine returns nothing for objects that were erased completely.
        const reach = inflateRect(area, 0.1);
        // Only an object whose bounds lie within the stroke's bounds can count as gone. The 0.1
        // added around them absorbs small inaccuracies at the edge.
        const isGone = ({ shape }: Operand) => {
          const bounds = subpathsBounds([...shape.subpaths]);
          return !!bounds && containsRect(reach, bounds);
        };
        const pieces = piecesOf(doc, operands, results, isGone);
        const left = replaceByPieces(editor, pieces);
        if (!hadSelection) return [];
        // Selected groups stay selected as a whole.
        const isInside = (id: string) => doc.ancestors(id).some(above => editor.selection.has(above.id));
        // Ids of replaced objects are dropped. A piece inside a selected group isn't added, since
        // its group already covers it.
        return [...editor.topSelection().filter(id => doc.has(id)), ...left.filter(id => !isInside(id))];
      },
    });
  }
}

function rectangleOf({ x, y, w, h }: Rect): Subpath {
  return { anchors: roundedRectAnchors(x, y, w, h), closed: true };
}
