import { geometricBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect } from '../../core/bounds/rects';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { clipsItsGroup } from '../../tools/base/placement';
import { removeObject } from '../../tools/operations/selected-objects';
import { editablePathItems, geomShapeOf, isOpenUnfilledPath, type PathItem } from '../engine/engine-shapes';
import { GeomOp } from '../engine/geometry-codec';
import { runGeometry } from '../engine/run-geometry';
import { withGeometryBusy } from '../geometry-busy';
import {
  addToStep,
  editPaths,
  liveGroupAround,
  selectedPathItems,
  type UndoStep,
  undoStep,
} from './edit-paths';
import { expandAppearanceOf, readyToExpand } from './expand-appearance';
import { operandOf } from './operands';
import { piecesOf, replaceByPieces } from './pieces';

/** Cuts all that lies below the selected path along it, and takes the path away. */
export async function divideObjectsBelow(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const [cutter, ...others] = selectedPathItems(editor);
  if (!cutter || others.length) {
    app.notify('Select exactly one path to divide the objects below it.');
    return false;
  }
  if (!objectsBelow(editor, cutter).length) {
    app.notify('There are no objects below the selected path.');
    return false;
  }
  const { doc } = editor;
  const step = undoStep('Divide Objects Below');
  await expandBelow(app, editor, cutter, step);
  const targets = objectsBelow(editor, cutter);
  const operands = targets.map(target => operandOf(doc, target));
  const isLine = cutter.type === 'path' && !cutter.closed;
  const ids = await editPaths(app, editor, {
    ...step,
    sources: [...targets, cutter],
    compute: () =>
      runGeometry(isLine ? GeomOp.SLICE_EACH : GeomOp.DIVIDE_BELOW, [
        ...targets.map(target => geomShapeOf(doc, target, { string: isOpenUnfilledPath(target) })),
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

/** The paths that a cutter can reach. A path that clips its group stays whole, or the last piece alone would clip. */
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

/** Live groups are cut as they are seen, too: cut members would be combined anew, or not at all. */
async function expandBelow(app: App, editor: Editor, cutter: PathItem, step: UndoStep): Promise<void> {
  const { doc } = editor;
  const isApart = ({ id }: Node) => !doc.isAncestor(id, cutter.id);
  const live = () => {
    const groups = objectsBelow(editor, cutter).flatMap(item => liveGroupAround(doc, item, isApart) ?? []);
    return [...new Set(groups.map(({ id }) => id))];
  };
  if (!live().length) return;
  await withGeometryBusy(app, step.label, () => readyToExpand(doc, live()));
  addToStep(doc, step, () => {
    for (const id of live()) expandAppearanceOf(doc, id);
  });
}
