import { randomToken } from '../../base/random';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { optionElements } from '../../shell/ui/small-controls';
import '../../shell/ui/form-dialog.css';
import './color-dialogs.css';

/** A drop-down list of values and labels. */
export function choiceMenu(
  options: readonly (readonly [value: string, label: string])[],
  value: string,
): HTMLSelectElement {
  const el = buildElement(
    'select.select',
    optionElements(options.map(([each, label]) => ({ value: each, label }))),
  );
  el.value = value;
  return el;
}

/** A caption with its control and what stands beside that. */
export function formRow(label: string, control: HTMLElement, ...beside: ElementChild[]): HTMLElement {
  control.id ||= `pp-${randomToken()}`;
  return buildElement(
    'div.form-row',
    buildElement('label.form-label', { for: control.id }, label),
    buildElement('div.form-control', control, beside),
  );
}

export interface CheckRow {
  el: HTMLElement;
  input: HTMLInputElement;
}

export function checkRow(label: string, checked: boolean): CheckRow {
  const input = buildElement('input', { type: 'checkbox', checked });
  return { input, el: buildElement('div.form-check', buildElement('label', input, label)) };
}

export function smallButton(label: string, onclick: () => unknown): HTMLButtonElement {
  return buildElement('button.btn.small', { type: 'button', onclick }, label);
}
