/*
 * Asks how to cut the selected slices into rows and columns, then replaces them and selects the
 * pieces. The same divide function serves the preview and the final change, so both follow the
 * same rules. Each run looks up the target slices anew and changes the document, which is why it
 * is called only through the preview or inside a transaction.
 */
import { PreviewTransaction } from '../../../core/document/preview-transaction';
import type { Editor } from '../../../core/editor/editor';
import type { App } from '../../../shell/app/app';
import type { FormField } from '../../../shell/ui/dialog-types';
import { type Division, divideSlices } from './divide-slices';
import { setSliceSelection } from './slice-selection';
import { targetSlices } from './target-slices';

/**
 * Both modes keep their own number, so switching between count and size loses nothing; divisionOf
 * uses only the one that is chosen.
 */
interface DivideValues {
  down: boolean;
  downMode: 'count' | 'size';
  downCount: number;
  downSize: number;
  across: boolean;
  acrossMode: 'count' | 'size';
  acrossCount: number;
  acrossSize: number;
  preview: boolean;
}

const FIELDS: FormField<DivideValues>[] = [
  { key: 'down', label: 'Divide Horizontally Into rows', type: 'checkbox', value: true },
  {
    key: 'downMode',
    label: 'Rows',
    type: 'radio',
    value: 'count',
    options: [
      { value: 'count', label: 'Slices down, evenly spaced' },
      { value: 'size', label: 'Height per slice' },
    ],
    disabled: ({ down }) => !down,
  },
  {
    key: 'downCount',
    label: 'Slices down',
    type: 'number',
    value: 2,
    min: 1,
    max: 100,
    disabled: ({ down, downMode }) => !down || downMode !== 'count',
  },
  {
    key: 'downSize',
    label: 'Height per slice',
    type: 'length',
    value: 50,
    min: 1,
    disabled: ({ down, downMode }) => !down || downMode !== 'size',
  },
  { key: 'across', label: 'Divide Vertically Into columns', type: 'checkbox', value: true },
  {
    key: 'acrossMode',
    label: 'Columns',
    type: 'radio',
    value: 'count',
    options: [
      { value: 'count', label: 'Slices across, evenly spaced' },
      { value: 'size', label: 'Width per slice' },
    ],
    disabled: ({ across }) => !across,
  },
  {
    key: 'acrossCount',
    label: 'Slices across',
    type: 'number',
    value: 2,
    min: 1,
    max: 100,
    disabled: ({ across, acrossMode }) => !across || acrossMode !== 'count',
  },
  {
    key: 'acrossSize',
    label: 'Width per slice',
    type: 'length',
    value: 50,
    min: 1,
    disabled: ({ across, acrossMode }) => !across || acrossMode !== 'size',
  },
  { key: 'preview', label: 'Preview', type: 'checkbox', value: false },
];

/** Opens the Divide Slices dialog and divides the selected slices into rows and columns. */
export async function divideSlicesDialog(app: App, editor: Editor): Promise<void> {
  const { doc } = editor;
  const divide = (values: DivideValues): string[] =>
    divideSlices(
      doc,
      targetSlices(editor, { promoteAuto: true }),
      divisionOf(values.across, values.acrossMode, values.acrossCount, values.acrossSize),
      divisionOf(values.down, values.downMode, values.downCount, values.downSize),
    );
  const preview = new PreviewTransaction(doc, 'Divide Slices');
  const values = await app.dialogs.form<DivideValues>({
    title: 'Divide Slices',
    fields: FIELDS,
    onChange(values) {
      // Takes back the last preview first, so that new values divide the original slices and not
      // the pieces already made.
      preview.clear();
      try {
        // A size can ask for too many cells: 1 point each way on a slice of 200 × 200 makes
        // 40,000, above the limit of 10,000, and divideSlices throws.
        if (values.preview) preview.show(() => divide(values));
      } catch {
        // Errors are reported when the user confirms.
      }
    },
  });
  // Ends the preview before the real change, whether the user confirmed or cancelled, so that the
  // two do not mix.
  preview.dispose();
  if (values)
    setSliceSelection(
      editor,
      doc.transact('Divide Slices', () => divide(values)),
    );
}

function divisionOf(isOn: boolean, mode: 'count' | 'size', count: number, size: number): Division {
  // One piece leaves the slice whole in this direction.
  if (!isOn) return { count: 1 };
  // With size 50, a height of 120 is cut at 50 and 100, and the last piece is 20 high.
  return mode === 'size' ? { size } : { count };
}
