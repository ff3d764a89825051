/*
 * Turns the description of one setting into a control that consists of an element and a `set`
 * function, so that the caller can treat check boxes, segmented buttons, sliders, lists and number
 * fields alike. What the user changes goes out through `onChange`, and the current value comes
 * back in through `set`.
 */
import { buildElement } from '../../shell/ui/build-element';
import type { FormField } from '../../shell/ui/dialog-types';
import { numberField } from '../../shell/ui/number-field';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { propertyRow, selectField } from '../../shell/ui/small-controls';
import './setting-control.css';

export interface SettingControl {
  el: HTMLElement;
  set(value: unknown): void;
}

/**
 * Creates the control for a setting. Changes apply immediately. Lengths are displayed and parsed in `unit`.
 */
export function toolSettingControl(
  field: FormField,
  unit: string,
  onChange: (value: unknown) => void,
): SettingControl {
  if (field.type === 'checkbox') return checkBox(field, onChange);
  if (field.type === 'radio') return choice(field, onChange);
  if (field.type === 'range') return slider(field, onChange);
  if (field.type === 'select') return dropDown(field, onChange);
  const { label, type, min, max, step, integer } = field;
  // A type without a branch above ends up as a number field, and as a plain number unless it is a
  // length, an angle or a percentage.
  const kind = type === 'length' || type === 'angle' || type === 'percent' ? type : 'number';
  const { el, set } = numberField({ label, kind, unit, min, max, step, integer, onCommit: onChange });
  el.classList.add('tool-number');
  return { el, set: value => set(value as number) };
}

function checkBox({ label }: FormField, onChange: (value: boolean) => void): SettingControl {
  const input = buildElement('input', { type: 'checkbox' });
  input.addEventListener('change', () => onChange(input.checked));
  return {
    el: buildElement('label.check-row', input, label),
    // Assigning `checked` from code fires no `change` event, so `set` doesn't call `onChange` and
    // a refresh can't loop.
    set: value => {
      input.checked = !!value;
    },
  };
}

function choice({ label, options = [] }: FormField, onChange: (value: unknown) => void): SettingControl {
  const { el, set } = segmentedControl(label, options, null, onChange);
  return { el: propertyRow(label, el), set: value => set(value as string | number) };
}

function dropDown({ label, options = [] }: FormField, onChange: (value: unknown) => void): SettingControl {
  const { el, set } = selectField(label, options, null, onChange);
  return { el: propertyRow(label, el), set: value => set(value as string) };
}

/** The visible label omits the part in parentheses, which is in the tooltip. */
function slider(
  { label, min = 0, max = 100, step = 1 }: FormField,
  onChange: (value: number) => void,
): SettingControl {
  const input = buildElement('input', { type: 'range', min, max, step, 'aria-label': label });
  const readOut = buildElement('output');
  const show = (): void => {
    readOut.textContent = input.value;
  };
  // The number beside the slider follows the thumb while it is dragged, but the setting changes
  // only on `change`, when the user has let go.
  input.addEventListener('input', show);
  input.addEventListener('change', () => onChange(input.valueAsNumber));
  // The pattern is tied to the end of the label: 'Tension (0-100)' is shown as 'Tension', while
  // parentheses in the middle stay.
  const el = propertyRow(label.replace(/\s*\([^)]*\)$/, ''), [input, readOut]);
  el.classList.add('tool-slider');
  el.dataset.tip = label;
  return {
    el,
    set: value => {
      // A slider that has the focus keeps its own value, so a refresh can't move the thumb while
      // the user is working with it.
      if (document.activeElement === input) return;
      // The range input fits the value to its limits and step, and `show` reads the result back:
      // with the default range, 120 is shown as 100.
      input.value = String(value);
      show();
    },
  };
}
