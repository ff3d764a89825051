import { transformNodes } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import { editablePath } from '../../type/engine/editable-path';
import { offsetAnchors } from '../base/anchor-handles';
import { copyInPlace } from '../base/copy-in-place';
import { reshapePath } from '../base/reshape-path';

export interface MoveOptions {
  /** Moves copies, which become the selection. */
  copy?: boolean;
  /** Moves with the same key make one undo step while they follow each other quickly. */
  coalesce?: string | null;
}

/** Moves the selection by a distance in points: single anchors where only those are selected, else whole objects. */
export function moveSelectionBy(
  editor: Editor,
  dx: number,
  dy: number,
  { copy = false, coalesce = null }: MoveOptions = {},
): void {
  const { doc } = editor;
  const top = editor.topSelection();
  if (!top.length || !Number.isFinite(dx + dy)) return;
  const partial = copy ? [] : partlySelectedPaths(editor);
  const matrix = translateMatrix(dx, dy);
  const opts = movingOptions(editor);
  doc.transact(
    copy ? 'Duplicate' : 'Move',
    () => {
      for (const path of partial)
        reshapePath(doc, path, offsetAnchors(path.anchors, editor.selectedAnchors(path.id), dx, dy));
      const apart = new Set(partial.map(path => path.id));
      const whole = top.filter(id => !apart.has(id));
      transformNodes(doc, copy ? copyInPlace(editor, top) : whole, matrix, opts);
    },
    { coalesce },
  );
  if (!partial.length) editor.lastTransform = { matrix, copy, opts };
}

/** How objects move: their patterns go with them unless the user wants those to stay. */
export function movingOptions({ prefs }: Editor): TransformOptions {
  return { transformPatterns: prefs.get('transformPatterns') };
}

/** The paths of which some anchors, or none, are selected. */
function partlySelectedPaths(editor: Editor): PathNode[] {
  return [...editor.anchors.keys()]
    .filter(id => editor.isPartiallySelected(id))
    .flatMap(id => editablePath(editor.doc.get(id)) ?? []);
}
