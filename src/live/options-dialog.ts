import { PreviewTransaction } from '../core/document/preview-transaction';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import type { DialogOptions } from '../shell/ui/dialog-types';
import './live-controls.css';

export interface OptionsDialog<V extends object> extends Pick<DialogOptions, 'fields'> {
  title: string;
  okLabel?: string;
  /** The undo label of the preview. */
  step: string;
  controls: HTMLElement;
  /** Returns the current values of the controls. */
  answer(): V;
  /** Saves the entered values for the next time. */
  remember?(answer: V): void;
  /**
   * Applies the current values to the artwork. `entered` has only those that the user has changed. Without
   * it, `note` says what the values are for.
   */
  preview?(entered: Partial<V>): unknown;
  note?: string;
  /** Shows the preview as soon as the dialog opens. */
  previewsAtOnce?: boolean;
  /** Whether to show the preview even if its checkbox is off. */
  previewsAnyway?(): boolean;
  /** Additional buttons, which don't close the dialog. Text that is being typed is committed first. */
  actions?: Readonly<Record<string, () => void>>;
}

/**
 * Shows controls in a dialog with a preview on the artwork. Call `changed` with the new values whenever a
 * control changes. `enteredOf` returns the part of an answer that the user has entered: of several objects,
 * only this becomes the same. `answered` resolves after the preview was reverted, with the values or, if the
 * user cancels, undefined.
 */
export function openOptionsDialog<V extends object>(
  app: App,
  {
    title,
    okLabel = 'OK',
    step,
    controls,
    answer,
    remember,
    fields,
    preview,
    note,
    previewsAtOnce,
    previewsAnyway,
    actions = {},
  }: OptionsDialog<V>,
): {
  changed(values?: Partial<V>): void;
  enteredOf(answer: V): Partial<V>;
  answered: Promise<V | undefined>;
} {
  const doc = app.editor?.doc;
  const shown = preview && doc && !doc.readOnly ? new PreviewTransaction(doc, step) : null;
  const entered = new Set<string>();
  const enteredOf = (values: V) =>
    Object.fromEntries(Object.entries(values).filter(([key]) => entered.has(key))) as Partial<V>;
  const changed = (values: Partial<V> = {}): void => {
    for (const key of Object.keys(values)) entered.add(key);
    if (box.checked || previewsAnyway?.()) shown?.show(() => preview!(enteredOf(answer())));
    else shown?.clear();
  };
  const box: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    checked: true,
    onchange: () => changed(),
  });
  const commitTyped = () => {
    for (const input of controls.querySelectorAll('input')) input.dispatchEvent(new FocusEvent('blur'));
    return true;
  };
  const left = Object.entries(actions).map(([label, run]) => ({
    label,
    left: true,
    validate: () => void (commitTyped() && run()),
  }));
  const closed = app.dialogs.open({
    title,
    body: buildElement(
      'div.dialog-form',
      controls,
      !shown && note && buildElement('p.form-description', note),
    ),
    preview: shown && buildElement('label', box, 'Preview'),
    buttons: [
      ...left,
      { label: 'Cancel' },
      { label: okLabel, primary: true, value: answer, validate: commitTyped },
    ],
    fields,
    entered,
    onClose: given => given && remember?.(given as V),
    ...(shown && { hasPreview: true }),
    onOpen: () => previewsAtOnce && changed(),
  });
  const answered = closed.then(given => (given ?? undefined) as V | undefined);
  return { changed, enteredOf, answered: answered.finally(() => shown?.dispose()) };
}
