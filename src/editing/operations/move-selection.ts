import { transformNodes } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import { copyInPlace } from '../gestures/copy-in-place';
import { partlySelectedPaths, transformPoints } from '../gestures/selected-points';

export interface MoveOptions {
  /** Moves copies, which become the selection. */
  copy?: boolean;
  /** Moves with the same key make one undo step while they follow each other quickly. */
  coalesce?: string | null;
}

/**
 * Each moves what is selected of the inside of its own objects, such as points of a mesh, and answers these objects. It is
 * called inside the transaction.
 */
export const partMovers = new Set<(editor: Editor, dx: number, dy: number) => readonly string[]>();

/**
 * Moves the selection by a distance in points: single anchors where only those are selected, else whole objects. Answers
 * whether it moved nothing but these.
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
  const partial = copy ? [] : partlySelectedPaths(editor);
  const matrix = translateMatrix(dx, dy);
  const opts = movingOptions(editor);
  const ofParts = doc.transact(
    copy ? 'Duplicate' : 'Move',
    () => {
      const inside = copy ? [] : [...partMovers].flatMap(move => move(editor, dx, dy));
      // Points in perspective go on along their plane.
      transformPoints(doc, partial, id => editor.selectedAnchors(id), matrix, { onPage: false });
      const apart = new Set([...inside, ...partial.map(path => path.id)]);
      const whole = top.filter(id => !apart.has(id));
      transformNodes(doc, copy ? copyInPlace(editor, top) : whole, matrix, opts);
      return apart.size > 0;
    },
    { coalesce },
  );
  if (!ofParts) editor.lastTransform = { matrix, copy, opts };
  return !ofParts;
}

/** How objects move: their patterns go with them unless the user wants those to stay. */
export function movingOptions({ prefs }: Editor): TransformOptions {
  return { transformPatterns: prefs.get('transformPatterns') };
}
