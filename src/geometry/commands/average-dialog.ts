/*
 * Shows a dialog for the axis, with both axes chosen at first, and hands the answer to the
 * averaging operation.
 */
import { type AverageAxis, averageAnchors } from '../../editing/operations/average-anchors';
import type { App } from '../../shell/app/app';

/** Asks for an axis and averages the selected anchors along it. */
export async function averageDialog(app: App): Promise<void> {
  const values = await app.dialogs.form<{ axis: AverageAxis }>({
    title: 'Average',
    fields: [
      {
        key: 'axis',
        label: 'Axis',
        type: 'radio',
        value: 'both',
        options: [
          { value: 'h', label: 'Horizontal' },
          { value: 'v', label: 'Vertical' },
          { value: 'both', label: 'Both' },
        ],
      },
    ],
  });
  // Without an answer nothing changes. The editor is read only now, since it can change while the
  // dialog is open.
  if (values && app.editor) averageAnchors(app.editor, values.axis);
}
