import type { Editor } from '../../../core/editor/editor';
import { selectedSlices, sliceSelection } from './slice-selection';
import { type SliceRow, sliceTable } from './slice-table';
import { addSlices, objectSlicesOf } from './slices';

/** Returns the selected rows of the slice table in selection order. */
export function selectedRows(editor: Editor): SliceRow[] {
  const rows = new Map(sliceTable(editor).map(row => [row.id, row]));
  return [...sliceSelection(editor)].flatMap(id => rows.get(id) ?? []);
}

/**
 * Returns the slices that a command applies to: the selected ones, or else those of the selected objects.
 * `promoteAuto` converts selected automatic slices to user slices, which requires an open transaction.
 */
export function targetSlices(editor: Editor, { promoteAuto = false } = {}): string[] {
  const existing = new Set(selectedSlices(editor));
  const spaces = promoteAuto ? selectedRows(editor).filter(({ kind }) => kind === 'auto') : [];
  const promoted = spaces.length
    ? addSlices(
        editor.doc,
        spaces.map(({ rect }) => rect),
      )
    : [];
  const madeOf = new Map(spaces.map(({ id }, i) => [id, promoted[i]]));
  const targets = [...sliceSelection(editor)].flatMap(id => (existing.has(id) ? id : (madeOf.get(id) ?? [])));
  if (targets.length || selectedRows(editor).length) return targets;
  return objectSlicesOf(editor.doc, editor.topSelection());
}
