import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { isOpenUnfilledPath } from '../engine/engine-shapes';
import type { GeomShape } from '../engine/geometry-codec';
import { applyToUnchanged, replaceNodes, snapshotRecords, solidFillKey } from '../engine/results';
import { runGeometry } from '../engine/run-geometry';
import { withGeometryBusy } from '../geometry-busy';
import {
  isCombining,
  type PathfinderKind,
  type PathfinderOptions,
  pathfinderEnabled,
  pathfinderEntry,
  pathfinderOptions,
} from './pathfinder-kinds';
import { type Operand, pathfinderOperands } from './pathfinder-operands';
import { buildPathfinderResult } from './pathfinder-results';

/** Combines or cuts the selected shapes and puts the result in their place. Answers whether the document changed. */
export async function runPathfinder(app: App, kind: PathfinderKind): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { label } = pathfinderEntry(kind);
  if (!pathfinderEnabled(editor, kind)) {
    app.notify(`Select two or more paths${kind === 'unite' ? ', or a compound path' : ''}.`);
    return false;
  }
  app.lastPathfinder = kind;
  const { doc } = editor;
  const { sources, snapshot, items } = await withGeometryBusy(app, label, () =>
    combineSelection(editor, kind, pathfinderOptions(app.prefs)),
  );
  if (!items.length) {
    app.notify(`${label} produced no shapes.`);
    return false;
  }
  const replace = () => {
    editor.select(replaceNodes(doc, sources, items));
    return true;
  };
  const isDone = app.editor === editor && (await applyToUnchanged(doc, snapshot, label, replace));
  if (!isDone) app.notify(`${label} was canceled because the artwork changed.`);
  return !!isDone;
}

/** Finds out what the selected shapes become, and from which records, without changing any. */
export async function combineSelection(editor: Editor, kind: PathfinderKind, options: PathfinderOptions) {
  const operands = await pathfinderOperands(editor);
  const sources = [...new Set(operands.map(({ source }) => source))];
  const snapshot = snapshotRecords(editor.doc, sources);
  const shapes = engineShapes(kind, operands);
  const results = await runGeometry(pathfinderEntry(kind).op, shapes, [], { tol: options.precision });
  return { sources, snapshot, items: buildPathfinderResult(kind, operands, results, options) };
}

/** What the engine gets to see: where shapes are cut, mere lines only cut, and Merge joins what has one colour. */
function engineShapes(kind: PathfinderKind, operands: readonly Operand[]): GeomShape[] {
  const cuts = !isCombining(kind);
  const colors = new Map<string, number>();
  return operands.map(({ node, shape }) => {
    const color = kind === 'merge' ? solidFillKey(node) : null;
    if (color && !colors.has(color)) colors.set(color, colors.size);
    const key = color ? colors.get(color)! : -1;
    return { ...shape, string: cuts && isOpenUnfilledPath(node), key };
  });
}
