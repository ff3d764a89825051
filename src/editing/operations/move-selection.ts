import { transformNodes } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import { editablePath } from '../../engines/type/layout/editable-path';
import { offsetAnchors } from '../gestures/anchor-handles';
import { copyInPlace } from '../gestures/copy-in-place';
import { reshapePath } from '../gestures/reshape-path';

export interface MoveOptions {
  /** Moves copies and selects them. */
  copy?: boolean;
  /** Moves with the same key merge into one undo step if they follow each other quickly. */
  coalesce?: string | null;
}

/**
 * Functions that move selected parts inside a feature's objects, such as mesh points. They return the ids of
 * these objects and run inside the transaction.
 */
export const partMovers = new Set<(editor: Editor, dx: number, dy: number) => readonly string[]>();

/**
 * Moves the selection by a distance in points. Moves only the selected anchors of partly selected paths.
 * Returns true if only whole objects were moved.
 */
export function moveSelectionBy(
  editor: Editor,
  dx: number,
  dy: number,
  { copy = false, coalesce = null }: MoveOptions = {},
): boolean {
  const { doc } = editor;
  const top = editor.topSelection();
  if (!top.length || !Number.isFinite(dx + dy)) return false;
  const partial = copy ? [] : [...editor.anchors.keys()].filter(id => editor.isPartiallySelected(id));
  const matrix = translateMatrix(dx, dy);
  const opts = movingOptions(editor);
  const ofParts = doc.transact(
    copy ? 'Duplicate' : 'Move',
    () => {
      const inside = copy ? [] : [...partMovers].flatMap(move => move(editor, dx, dy));
      for (const id of partial) {
        const path = editablePath(doc.get(id))!;
        reshapePath(doc, path, offsetAnchors(path.anchors, editor.selectedAnchors(id), dx, dy));
      }
      const apart = new Set([...inside, ...partial]);
      const whole = top.filter(id => !apart.has(id));
      transformNodes(doc, copy ? copyInPlace(editor, top) : whole, matrix, opts);
      return apart.size > 0;
    },
    { coalesce },
  );
  if (!ofParts) editor.lastTransform = { matrix, copy, opts };
  return !ofParts;
}

/** Returns the options for moving objects: patterns move along if the user's preferences say so. */
export function movingOptions({ prefs }: Editor): TransformOptions {
  return { transformPatterns: prefs.get('transformPatterns') };
}
