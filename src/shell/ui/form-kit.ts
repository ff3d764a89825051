/*
 * Supplies building blocks for forms that are laid out by hand, and a dialog to show them in. The
 * caller creates elements with `formKit`, keeps references to them and passes a `read` function
 * that collects the values. When the user confirms, `askEntries` calls `read`: its result becomes
 * the answer, while an `EntryError` puts the message below the form and the focus on the faulty
 * field.
 */
import { randomToken } from '../../base/random';
import { UserError } from '../../base/user-error';
import type { App } from '../app/app';
import { buildElement, type ElementChild } from './build-element';
import type { DialogOptions } from './dialog-types';
import { optionElements, type SelectOption } from './small-controls';
import './form-dialog.css';

/** Creates the rows of custom forms. Use `app.dialogs.form` for ordinary ones. */
export interface FormKit {
  row(
    label: string,
    control: HTMLElement,
    options?: { help?: string; id?: string; beside?: ElementChild },
  ): HTMLElement;
  select(choices: readonly SelectOption[], value: unknown): HTMLSelectElement;
  checkbox(label: string, checked: boolean, attributes?: Record<string, unknown>): Checkbox;
  radios(
    name: string,
    choices: readonly { value: string; label: string }[],
    value: string,
    label: string,
  ): { group: HTMLElement; el: HTMLElement; get(): string };
}

export interface Checkbox {
  input: HTMLInputElement;
  el: HTMLElement;
}

export const formKit: FormKit = {
  // Labels the control itself or, for a wrapper, the first input or select inside it. If there is
  // none, the caption is a plain span, and the help text isn't linked to anything.
  row(label, control, { help, id, beside } = {}) {
    const field = control.matches('input, select, textarea')
      ? control
      : control.querySelector('input, select');
    // An id already on the control takes precedence over the `id` option.
    if (field) field.id ||= id ?? `io-${randomToken()}`;
    const note = help ? buildElement('p.form-help', { id: `io-help-${randomToken()}` }, help) : null;
    if (note) field?.setAttribute('aria-describedby', note.id);
    return buildElement(
      'div.form-row',
      buildElement(field ? 'label.form-label' : 'span.form-label', { for: field?.id }, label),
      buildElement('div.form-control', control, beside),
      note,
    );
  },

  select(choices, value) {
    const chosen = choices.findIndex(choice => String(choice.value) === String(value));
    const select = buildElement('select', optionElements(choices));
    // A value without a match gives -1, which is raised to 0, so the first choice is selected.
    select.selectedIndex = Math.max(0, chosen);
    return select;
  },

  checkbox(label, checked, attributes) {
    // `type` and `checked` come after the spread, so `attributes` can't override them.
    const input = buildElement('input', { ...attributes, type: 'checkbox', checked });
    const el = buildElement(
      'div.form-checks',
      buildElement('div.form-check', buildElement('label', input, label)),
    );
    return { input, el };
  },

  radios(name, choices, value, label) {
    // The random part keeps groups with the same `name` from sharing their selection.
    const id = `io-${name}-${randomToken()}`;
    const inputs = choices.map(choice =>
      buildElement('input', {
        type: 'radio',
        name: id,
        value: choice.value,
        checked: choice.value === value,
      }),
    );
    // Exactly one button is checked from here on, which `get` relies on. `choices` must therefore
    // not be empty.
    if (!inputs.some(input => input.checked)) inputs[0].checked = true;
    const group = buildElement(
      'div.form-radios',
      { role: 'radiogroup', 'aria-labelledby': `${id}-label` },
      inputs.map((input, i) => buildElement('label', input, choices[i].label)),
    );
    const el = buildElement(
      'div.form-row',
      buildElement('span.form-label', { id: `${id}-label` }, label),
      buildElement('div.form-control', group),
    );
    return { group, el, get: () => inputs.find(input => input.checked)!.value };
  },
};

/** An invalid entry. The dialog shows the message and focuses the field. */
export class EntryError extends UserError {
  readonly field: HTMLElement;

  constructor(message: string, field: HTMLElement) {
    super(message);
    this.field = field;
  }
}

export interface EntryDialog<V> {
  title: string;
  body: HTMLElement[];
  okLabel?: string;
  className?: string;
  initialFocus?: HTMLElement;
  /** Returns the result. An error with a `field` is shown, and the dialog stays open. */
  read(): V;
  fields?: DialogOptions['fields'];
}

/** Opens a dialog with custom controls. Resolves to undefined if canceled. */
export async function askEntries<V>(app: App, dialog: EntryDialog<V>): Promise<V | undefined> {
  const { title, body, okLabel = 'OK', className, initialFocus, read, fields } = dialog;
  const error = buildElement('p.form-error', { role: 'alert' });
  let entries: V | undefined;
  // Stores the result for the button's `value`, so `read` runs once per attempt and the answer is
  // what was checked.
  const validate = (): boolean => {
    error.textContent = '';
    try {
      entries = read();
      return true;
    } catch (failure) {
      const { field, message } = failure as Partial<EntryError>;
      // Any error with a `field` counts as an invalid entry, whatever its class. Others are
      // rethrown, so that programming errors aren't shown as entry errors.
      if (!field) throw failure;
      error.textContent = message!;
      field.focus();
      return false;
    }
  };
  const answer = await app.dialogs.open({
    title,
    className,
    fields,
    initialFocus: initialFocus && (() => initialFocus),
    body: buildElement('div.dialog-form', body, error),
    buttons: [{ label: 'Cancel' }, { label: okLabel, primary: true, value: () => entries, validate }],
  });
  // A null result from `read` can't be told from canceling, so `read` should return something
  // else.
  return (answer ?? undefined) as V | undefined;
}
