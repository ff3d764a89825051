import { transformNodes } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { reflectMatrix, rotateMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { copyInPlace } from '../gestures/copy-in-place';
import { PATTERNS_ONLY, preferredTransform } from '../gestures/preferred-transform';
import { aboutMiddleNow, middleKept, selectionCenter, selectionMiddles } from '../gestures/selection-middle';
import { transformEach } from './transform-each';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Whether transforms with exact values change objects, their patterns or both. */
    transformMode: 'object' | 'pattern' | 'both';
  }
}
declarePreferences({ transformMode: 'both' });

export interface SelectionTransform {
  /** Transforms copies and selects them. */
  copy?: boolean;
  /** Overrides the user's preferences. */
  opts?: TransformOptions;
}

/** Transforms the selected objects or copies of them, in one undo step that Transform Again can repeat. */
export function applySelectionTransform(
  editor: Editor,
  label: string,
  matrix: Matrix,
  { copy = false, opts = preferredOptions(editor) }: SelectionTransform = {},
): void {
  const middle = middleKept(matrix, selectionMiddles(editor));
  editor.doc.transact(label, () => transformTop(editor, matrix, { copy, opts }));
  editor.lastTransform = { matrix, copy, opts, middle };
}

/** Applies the last transform to the current selection. */
export function transformAgain(editor: Editor): void {
  const { lastTransform: last } = editor;
  if (!last) return;
  editor.doc.transact('Transform Again', () => {
    if (last.each) transformEach(editor, last.each, last.copy);
    else if (last.matrix) transformTop(editor, aboutMiddleNow(editor, last.matrix, last.middle), last);
  });
}

/** Flips the selection about its center. */
export function flipSelection(editor: Editor, axis: 'horizontal' | 'vertical'): void {
  const horizontal = axis === 'horizontal';
  const center = selectionCenter(editor);
  if (!center) return;
  const matrix = reflectMatrix(center.x, center.y, horizontal ? 90 : 0);
  applySelectionTransform(editor, horizontal ? 'Flip Horizontal' : 'Flip Vertical', matrix);
}

/** Rotates the selection about its center. Positive angles are clockwise on screen. */
export function rotateSelection(editor: Editor, degrees: number): void {
  const center = selectionCenter(editor);
  if (center) applySelectionTransform(editor, 'Rotate', rotateMatrix(degrees, center.x, center.y));
}

/**
 * Like `applySelectionTransform`, but must run inside a transaction and isn't recorded for Transform Again.
 */
export function transformTop(
  editor: Editor,
  matrix: Matrix,
  { copy = false, opts }: SelectionTransform,
): void {
  const ids = editor.topSelection();
  transformNodes(editor.doc, copy ? copyInPlace(editor, ids) : ids, matrix, opts);
}

function preferredOptions(editor: Editor): TransformOptions {
  const options = preferredTransform(editor, editor.topSelection());
  const mode = editor.prefs.get('transformMode');
  if (mode === 'pattern') return { ...options, ...PATTERNS_ONLY };
  return mode === 'object' ? { ...options, transformPatterns: false } : options;
}
