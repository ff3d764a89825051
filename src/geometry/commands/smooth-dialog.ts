/*
 * Smooths the selected paths by an amount from 0 to 100 while the user watches. The slider, the
 * checkbox and the Auto-Smooth button all end in `refresh`, which updates the texts and shows the
 * result in one preview transaction. That transaction stays open as long as the dialog does. OK
 * commits it, and any other way out leaves it to be disposed.
 */
import { PreviewTransaction } from '../../core/document/preview-transaction';
import { smoothAnchors, smoothPaths } from '../../editing/operations/smooth-paths';
import { smoothablePaths } from '../../editing/operations/smoothable-paths';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import './smooth-dialog.css';

/** The amount from which smoothing also removes anchors. */
const FEWER_ANCHORS_FROM = 45;

/** Auto-Smooth finds the smallest amount that reduces the anchors to this fraction. */
const AUTO_SHARE = 0.8;

/** Opens the Smooth dialog with a live preview. */
export async function smoothDialog(app: App): Promise<void> {
  const { editor } = app;
  const paths = editor ? smoothablePaths(editor) : [];
  if (!editor || !paths.length) {
    app.notify('Select paths to smooth.');
    return;
  }
  const { doc } = editor;
  const smoothed = new PreviewTransaction(doc, 'Smooth');

  const total = paths.reduce((sum, path) => sum + path.anchors.length, 0);
  // Tries an amount without touching the document, so Auto-Smooth can test several in a row.
  const countAfter = (amount: number) =>
    paths.reduce((sum, path) => sum + smoothAnchors(path.anchors, path.closed, amount).length, 0);
  /**
   * Shows the preview even if nothing changes, because the open transaction prevents other changes to the
   * paths.
   */
  const apply = (amount: number) => smoothed.show(() => amount > 0 && smoothPaths(doc, paths, amount));
  // Reads controls that are declared further down, so it must not run before all of them exist.
  // The first call follows the last declaration.
  const refresh = () => {
    const amount = slider.valueAsNumber;
    value.textContent = String(amount);
    anchors.textContent = `Anchor points: ${total} → ${countAfter(amount)}`;
    apply(preview.checked ? amount : 0);
  };
  const autoSmooth = () => {
    let amount = FEWER_ANCHORS_FROM;
    // Goes up in steps of 5 and stops at 100 if no amount is enough. With 100 anchors, it ends at
    // the first step that leaves 80 or fewer.
    while (amount < 100 && countAfter(amount) > AUTO_SHARE * total) amount += 5;
    slider.valueAsNumber = amount;
    refresh();
  };

  const slider = buildElement('input', {
    type: 'range',
    min: '0',
    max: '100',
    step: '1',
    value: '0',
    'aria-label': 'Smoothing',
    oninput: refresh,
  });
  const value = buildElement('output.smooth-value', '0');
  const anchors = buildElement('p.smooth-anchors', { 'aria-live': 'polite' });
  const preview = buildElement('input', { type: 'checkbox', checked: true, onchange: refresh });
  refresh();
  const answer = (await showDialog({
    title: 'Smooth',
    fields: [{ key: 'amount', label: 'Smoothing', type: 'range', value: 0 }],
    hasPreview: true,
    body: buildElement(
      'div.dialog-form.smooth-dialog',
      buildElement('div.smooth-row', 'Less', slider, 'More', value),
      anchors,
      buildElement('button.btn.small', { type: 'button', onclick: autoSmooth }, 'Auto-Smooth'),
    ),
    preview: buildElement('label', preview, 'Preview'),
    buttons: [
      { label: 'Cancel' },
      { label: 'OK', value: () => ({ amount: slider.valueAsNumber }), primary: true },
    ],
  })) as { amount: number } | undefined;
  if (answer) {
    // Applied once more, because with the preview switched off the transaction holds the paths
    // unsmoothed.
    apply(answer.amount);
    smoothed.commit();
  }
  smoothed.dispose();
}
