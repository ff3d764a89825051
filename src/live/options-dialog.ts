import { PreviewTransaction } from '../core/document/preview-transaction';
import type { App } from '../shell/app/app';
import { selectionOnScreen } from '../shell/app/selection-on-screen';
import { buildElement } from '../shell/ui/build-element';
import type { DialogOptions } from '../shell/ui/dialog-types';
import './live-controls.css';

export interface OptionsDialog<V extends object> extends Pick<DialogOptions, 'fields' | 'describes'> {
  title: string;
  okLabel?: string;
  /** The undo text of what is previewed. */
  step: string;
  controls: HTMLElement;
  /** What the controls say. */
  answer(): V;
  /** Keeps for the next time what a person has entered. */
  remember?(answer: V): void;
  /** Shows on the artwork what the controls say; absent when they stand for nothing yet, which `note` explains. */
  preview?(): unknown;
  note?: string;
  /** Shows it from the start. */
  previewsAtOnce?: boolean;
  /** Whether it is shown even while the box isn't checked. */
  previewsAnyway?(): boolean;
  /** Further buttons, which leave the dialog open. What is being typed counts for them. */
  actions?: Readonly<Record<string, () => void>>;
}

/**
 * Shows controls in a dialog and, while its box is checked, what they do on the artwork. `changed` is to be called
 * whenever they say something else; `answered` is what OK answered, the preview taken back, or nothing.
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
    describes,
    preview,
    note,
    previewsAtOnce,
    previewsAnyway,
    actions = {},
  }: OptionsDialog<V>,
): { changed(): void; answered: Promise<V | undefined> } {
  const doc = app.editor?.doc;
  const shown = preview && doc && !doc.readOnly ? new PreviewTransaction(doc, step) : null;
  const changed = (): void => {
    if (box.checked || previewsAnyway?.()) shown?.show(preview!);
    else shown?.clear();
  };
  const box: HTMLInputElement = buildElement('input', { type: 'checkbox', checked: true, onchange: changed });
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
      shown
        ? buildElement('label.check-row', box, 'Preview')
        : note && buildElement('p.form-description', note),
    ),
    buttons: [
      ...left,
      { label: 'Cancel' },
      { label: okLabel, primary: true, value: answer, validate: commitTyped },
    ],
    fields,
    describes,
    onClose: given => given && remember?.(given as V),
    ...(shown && { beside: () => selectionOnScreen(app) }),
    onOpen: () => previewsAtOnce && changed(),
  });
  const answered = closed.then(given => (given ?? undefined) as V | undefined);
  return { changed, answered: answered.finally(() => shown?.dispose()) };
}
