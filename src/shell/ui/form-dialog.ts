/*
 * Turns a list of field descriptions into a form in a modal dialog. The controls hold the only
 * copy of the values: `values` reads them afresh for callbacks and for the answer. Events from the
 * controls reach `changed`, which records the key in `entered`, runs the field's `onInput` and
 * then `shown`. That refreshes which fields are disabled or hidden before it tests validity and
 * calls `onChange`. The accepting buttons validate first, while a button with `fill` changes the
 * form and leaves it open.
 */
import { randomToken } from '../../base/random';
import type { App } from '../app/app';
import { buildElement } from './build-element';
import {
  dialogHooks,
  type FormAccess,
  type FormAnswer,
  type FormDialogOptions,
  type FormValues,
} from './dialog-types';
import { showDialog } from './dialogs';
import { type FieldControl, fieldControl, isNumeric, isValid, setDisabled } from './form-fields';
import { type SettingsPage, settingsTabs } from './settings-tabs';
import './form-dialog.css';

/** The heading above the option fields of a dialog. */
export const OPTIONS_HEADING = Object.freeze({ type: 'heading', label: 'Options' } as const);

/**
 * Shows a form in a modal dialog. Resolves to the values by key, with `__action` for an extra button, or to
 * undefined if canceled. The caller must ensure that the fields match `V`.
 */
export async function formDialog<V extends object = FormValues>(
  app: App,
  options: FormDialogOptions<NoInfer<V>>,
): Promise<FormAnswer<V> | undefined> {
  // The casts only drop and restore the type parameter. Nothing compares the fields with `V` at
  // run time.
  return (await askForm(app, options as unknown as FormDialogOptions)) as FormAnswer<V> | undefined;
}

async function askForm(app: App, options: FormDialogOptions): Promise<FormAnswer | undefined> {
  const { title, okLabel = 'OK', extraButtons = [], onChange, description } = options;
  // The hook may replace the fields for this title. If it is absent or returns nothing, the
  // caller's fields are used.
  const fields = dialogHooks.fields?.(title, options.fields) ?? options.fields;
  // A set passed by the caller is changed in place, so the caller can see which keys were entered.
  const { entered = new Set() } = options;
  const unit = app.editor?.doc.root.units ?? 'pt';

  const controls: FieldControl[] = [];
  const all = buildElement('div.form-rows');
  const pages: SettingsPage[] = [];
  let rows: HTMLElement = all;
  let preview: HTMLElement | undefined;
  for (const field of fields) {
    if (field.type === 'heading') {
      // With pages, each heading starts a page, and fields before the first heading stay in `all`,
      // above the tabs.
      rows = options.hasPages ? buildElement('div.form-rows') : headedGroup(field.label);
      if (options.hasPages) pages.push({ title: field.label, content: [rows] });
      else all.append(rows);
      continue;
    }
    const control = fieldControl(field, unit);
    controls.push(control);
    const line = rows.lastElementChild;
    // The preview control stays out of the rows because `showDialog` receives it separately. It
    // remains in `controls`, so its value is still part of the answer.
    if (onChange && field.key === 'preview') preview = control.el;
    else if (field.row) sharedRow(rows, field.row).append(field.sign ?? '', control.el);
    else if (field.type !== 'checkbox') rows.append(control.el);
    else if (field.inline && line?.classList.contains('form-checks')) line.append(control.el);
    else rows.append(buildElement('div.form-checks', control.el));
  }
  const error = buildElement('p.form-error', { role: 'alert' });
  const intro = description
    ? buildElement('p.form-description', { id: `form-${randomToken()}` }, description)
    : null;
  const body = buildElement(
    'div.dialog-form',
    intro,
    options.figure,
    all.childElementCount > 0 && all,
    pages.length > 0 && settingsTabs(title, pages).el,
    options.note,
    error,
  );

  const values = (): FormValues =>
    Object.fromEntries(controls.map(control => [control.field.key ?? '', control.get()]));
  // Keys must be unique: for a duplicate, this finds the first control, but `values` keeps the
  // value of the last.
  const byKey = (key: string) => controls.find(control => control.field.key === key);
  const form: FormAccess = {
    get: key => byKey(key)?.get(),
    set: (key, value) => byKey(key)?.set(value),
    values,
  };
  // All conditions of a pass see the same snapshot, which includes disabled and hidden fields. A
  // `caption` needs a control with a `.form-label` element.
  const refresh = (): void => {
    const current = values();
    for (const control of controls) {
      const { disabled, hidden, caption } = control.field;
      if (disabled) setDisabled(control, !!disabled(current));
      if (hidden) control.el.hidden = !!hidden(current);
      if (caption) control.el.querySelector('.form-label')!.textContent = caption(current);
    }
  };
  const shown = (): void => {
    refresh();
    if (controls.every(isValid)) onChange?.(values());
  };
  // A numeric field without a finite value is neither marked as entered nor reported to `onInput`.
  // Typing and then leaving a text field sends both `input` and `change`, so `onInput` must
  // tolerate repeated values.
  const changed = (event: Event): void => {
    const control = controls.find(each => each.el.contains(event.target as Node));
    const value = control?.get();
    if (control && (!isNumeric(control.field) || Number.isFinite(value))) {
      entered.add(control.field.key ?? '');
      control.field.onInput?.(value, form);
    }
    shown();
  };
  // Names and focuses the first invalid field in form order. The form-wide `problem` check runs
  // only once every field is valid, so it needn't handle malformed numbers.
  const validate = (): boolean => {
    const wrong = controls.find(control => !isValid(control));
    const problem = wrong
      ? `Enter a valid value for ${wrong.field.label}.`
      : (options.problem?.(values()) ?? '');
    error.textContent = problem;
    wrong?.input.focus();
    return !problem;
  };
  const fillIn = (fill: (form: FormAccess) => void): boolean => {
    fill(form);
    shown();
    // False keeps the dialog open, so the user can inspect the filled-in values.
    return false;
  };

  body.addEventListener('input', changed);
  body.addEventListener('change', changed);
  // The preview control isn't inside `body`, so its events don't bubble there.
  preview?.addEventListener('change', changed);
  refresh();
  const result = await showDialog({
    title,
    body,
    className: options.className,
    describedBy: intro?.id,
    preview,
    fields,
    entered,
    // A canceled dialog has no answer, so nothing is remembered.
    onClose: answer => answer && options.remember?.(answer as FormAnswer),
    ...(onChange && { hasPreview: true }),
    buttons: [
      ...extraButtons.map(({ action, fill, ...button }) => ({
        ...button,
        value: () => ({ ...values(), __action: action }),
        // The form's own check comes first, and the button's check must then yield exactly true.
        validate: async () =>
          fill ? fillIn(fill) : validate() && (!button.validate || (await button.validate()) === true),
      })),
      { label: 'Cancel' },
      { label: okLabel, primary: true, value: values, validate },
    ],
    onOpen: () => {
      if (options.previewToggle && controls.every(isValid)) onChange?.(values());
    },
  });
  return (result as FormAnswer | null) ?? undefined;
}

/**
 * Returns the container for the controls of a shared row: that of the last row if it has this caption,
 * otherwise that of a new row.
 */
function sharedRow(rows: HTMLElement, caption: string): HTMLElement {
  // Only the last row is compared. Fields with the same caption but another row between them get
  // separate rows.
  const last = rows.lastElementChild;
  if (last?.ariaLabel === caption) return last.lastElementChild as HTMLElement;
  const controls = buildElement('div.form-control');
  const label = buildElement('span.form-label', { 'aria-hidden': 'true' }, caption);
  rows.append(buildElement('div.form-row.shared', { role: 'group', 'aria-label': caption }, label, controls));
  return controls;
}

/**
 * Creates a group of rows with a heading. For screen readers, it distinguishes fields with the same label.
 */
export function headedGroup(label: string): HTMLElement {
  const id = `form-${randomToken()}`;
  return buildElement(
    'div.form-group',
    { role: 'group', 'aria-labelledby': id },
    buildElement('h3', { id }, label),
  );
}
