import { transformNodes } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { reflectMatrix, rotateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { copyInPlace } from '../gestures/copy-in-place';
import { pathsByPoints, transformPoints } from '../gestures/selected-points';
import { aboutMiddleNow, middleKept, selectionCenter, selectionMiddles } from '../gestures/selection-middle';
import { isTextAlone } from '../gestures/text-alone';
import { transformEach } from './transform-each';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** What exact transforms move. */
    transformMode: 'object' | 'pattern' | 'both';
  }
}
declarePreferences({ transformMode: 'both' });

export interface SelectionTransform {
  /** Transforms copies, which become the selection. */
  copy?: boolean;
  /** In place of what the user's preferences say. */
  opts?: TransformOptions;
  /** Transforms paths of which single points are selected as a whole. */
  whole?: boolean;
}

/**
 * Transforms the selection, or copies of it, as one undo step that Transform Again can repeat: single points where only
 * those are selected, else whole objects.
 */
export function applySelectionTransform(
  editor: Editor,
  label: string,
  matrix: Matrix,
  { copy = false, opts = preferredOptions(editor), whole = false }: SelectionTransform = {},
): void {
  const middle = middleKept(matrix, selectionMiddles(editor));
  editor.doc.transact(label, () => transformTop(editor, matrix, { copy, opts, whole }));
  editor.lastTransform = { matrix, copy, opts, middle };
}

/** Repeats the last transform, also on what has been selected since. */
export function transformAgain(editor: Editor): void {
  const { lastTransform: last } = editor;
  if (!last) return;
  editor.doc.transact('Transform Again', () => {
    if (last.each) transformEach(editor, last.each, last.copy);
    else if (last.matrix) transformTop(editor, aboutMiddleNow(editor, last.matrix, last.middle), last);
  });
}

/** Mirrors the selection about its centre. */
export function flipSelection(editor: Editor, axis: 'horizontal' | 'vertical'): void {
  const horizontal = axis === 'horizontal';
  const center = selectionCenter(editor);
  if (!center) return;
  const matrix = reflectMatrix(center.x, center.y, horizontal ? 90 : 0);
  applySelectionTransform(editor, horizontal ? 'Flip Horizontal' : 'Flip Vertical', matrix);
}

/** Turns the selection about its centre, clockwise on screen for positive degrees. */
export function rotateSelection(editor: Editor, degrees: number): void {
  const center = selectionCenter(editor);
  if (center) applySelectionTransform(editor, 'Rotate', rotateMatrix(degrees, center.x, center.y));
}

/** Does the same inside a transaction. */
export function transformTop(
  editor: Editor,
  matrix: Matrix,
  { copy = false, opts, whole = false }: SelectionTransform = {},
): void {
  const ids = editor.topSelection();
  const points = copy || whole ? [] : pathsByPoints(editor);
  transformPoints(editor.doc, points, id => editor.selectedAnchors(id), matrix);
  const objects = ids.filter(id => !points.some(path => path.id === id));
  transformNodes(editor.doc, copy ? copyInPlace(editor, ids) : objects, matrix, opts);
}

function preferredOptions(editor: Editor): TransformOptions {
  const { prefs } = editor;
  const mode = prefs.get('transformMode');
  return {
    scaleStrokes: prefs.get('scaleStrokes'),
    scaleCorners: prefs.get('scaleCorners'),
    scaleText: !isTextAlone(editor.doc, editor.topSelection()),
    transformPatterns: mode === 'pattern' || (mode === 'both' && prefs.get('transformPatterns')),
    ...(mode === 'pattern' && { transformObjects: false }),
  };
}
