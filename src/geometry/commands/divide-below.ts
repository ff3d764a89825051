import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import { clipsItsGroup } from '../../core/document/clipping-path';
import type { Editor } from '../../core/editor/editor';
import {
  editablePathItems,
  geomShapeOf,
  isOpenUnfilledPath,
  type PathItem,
} from '../../editing/operations/engine-shapes';
import { removeObject } from '../../editing/operations/selected-objects';
import { GeomOp } from '../../engines/geometry/geometry-codec';
import { runGeometry } from '../../engines/geometry/run-geometry';
import type { App } from '../../shell/app/app';
import { editPaths, selectedPathItems } from './edit-paths';
import { cuttableOperands } from './operands';
import { piecesOf, replaceByPieces } from './pieces';

/** Cuts all objects below the selected path along it, then deletes the path. */
export async function divideObjectsBelow(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const [cutter, ...others] = selectedPathItems(editor);
  if (!cutter || others.length) {
    app.notify('Select exactly one path to divide the objects below it.');
    return false;
  }
  const { doc } = editor;
  const operands = await cuttableOperands(
    doc,
    () => objectsBelow(editor, cutter),
    ({ id }) => !doc.isAncestor(id, cutter.id),
  );
  if (!operands.length) {
    app.notify('There are no objects below the selected path.');
    return false;
  }
  const isLine = cutter.type === 'path' && !cutter.closed;
  const ids = await editPaths(app, editor, {
    label: 'Divide Objects Below',
    sources: [...operands.map(({ source }) => source), cutter],
    compute: () =>
      runGeometry(isLine ? GeomOp.SLICE_EACH : GeomOp.DIVIDE_BELOW, [
        ...operands.map(({ node, shape }) => ({ ...shape, string: isOpenUnfilledPath(node) })),
        geomShapeOf(doc, cutter, { string: isLine }),
      ]),
    apply(results) {
      const pieces = replaceByPieces(editor, piecesOf(doc, operands, results));
      removeObject(editor, cutter.id);
      return pieces;
    },
  });
  return !!ids;
}

/**
 * Returns the paths that the cutter overlaps. Clipping paths are excluded: after a cut, only the last piece
 * would clip.
 */
function objectsBelow(editor: Editor, cutter: PathItem): PathItem[] {
  const { doc } = editor;
  const order = doc.paintOrder();
  const bounds = geometricBounds(doc, cutter);
  return editablePathItems(doc).filter(item => {
    const reach = geometricBounds(doc, item);
    return (
      order.get(item.id)! < order.get(cutter.id)! &&
      editor.inIsolation(item.id) &&
      !clipsItsGroup(doc, item.id) &&
      !!bounds &&
      !!reach &&
      rectsIntersect(bounds, reach)
    );
  });
}
