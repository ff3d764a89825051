/*
 * Creates the control for each type of form field and gives them one interface, so that a form can
 * read, fill, check and disable them alike. `fieldControl` picks the builder by type, and most
 * builders use `row` for the label and help text. Numeric fields are the elaborate case: the text
 * is the source of the value, and an optional slider and dial write to it and follow it. Lengths
 * are converted between the stored value and the displayed unit. `isValid` and `setDisabled` work
 * on any finished control.
 */
import { clamp, isFiniteNumber, roundTo } from '../../base/numbers';
import { randomToken } from '../../base/random';
import { evaluateExpression, formatLength, parseLength, UNITS } from '../../core/document/units';
import { angleDial } from './angle-dial';
import { buildElement } from './build-element';
import type { AnswerField, FormField } from './dialog-types';
import { arrowSteps, numericText } from './numeric-text';
import { acceptsValue } from './recorded-answer';
import { type RefPoint, refPointField } from './reference-point';
import { optionElements } from './small-controls';

/** A field of an open form. */
export interface FieldControl {
  readonly field: FormField;
  /** Contains the controls and the label. */
  readonly el: HTMLElement;
  /** The focusable element. */
  readonly input: HTMLElement;
  /**
   * The type depends on the field: a boolean for a checkbox, a number for sliders and numeric
   * fields, a string for text, radio buttons and lists. A numeric field can return a non-finite
   * number while its text is unusable.
   */
  get(): unknown;
  set(value: unknown): void;
}

/**
 * A `range` field is absent because the browser itself keeps a slider within its limits. These
 * types are typed as text and need a check.
 */
const NUMERIC = new Set(['length', 'number', 'angle', 'percent']);

export function isNumeric(field: FormField): boolean {
  return NUMERIC.has(field.type ?? 'text');
}

/** Returns true if the value is valid, or if the field is disabled or hidden. */
export function isValid({ field, el, input, get }: FieldControl): boolean {
  // A field the user can't reach must not block the form, whatever it contains.
  if (!isNumeric(field) || el.hidden || (input as HTMLInputElement).disabled) return true;
  return acceptsValue(field as AnswerField, get());
}

/**
 * Disables every native control inside the element. The dial is not a native control, so it needs
 * the ARIA state and has to leave the tab order separately.
 */
export function setDisabled(control: Pick<FieldControl, 'el'>, disabled: boolean): void {
  control.el.classList.toggle('disabled', disabled);
  for (const part of control.el.querySelectorAll('input, select, textarea, button')) {
    (part as HTMLInputElement).disabled = disabled;
  }
  const dial = control.el.querySelector<HTMLElement>('.angle-dial');
  if (!dial) return;
  dial.ariaDisabled = String(disabled);
  dial.tabIndex = disabled ? -1 : 0;
}

/** Creates the control for a field. Lengths are displayed and parsed in `unit`. */
export function fieldControl(field: FormField, unit: string): FieldControl {
  switch (field.type) {
    case 'checkbox':
      return checkbox(field);
    case 'radio':
      return radioGroup(field);
    case 'select':
      return dropDown(field);
    case 'range':
      return slider(field);
    case 'refpoint':
      return referencePoint(field);
    case 'length':
    case 'number':
    case 'angle':
    case 'percent':
      return number(field, unit);
    default:
      return text(field);
  }
}

/** Creates a row with label, control and help text. */
function row(field: FormField, input: HTMLElement, ...parts: HTMLElement[]): HTMLElement {
  // The label's `for` needs an id, and one that is already set is kept.
  input.id ||= `field-${randomToken()}`;
  const help = helpText(field, input);
  return buildElement(
    'div.form-row',
    buildElement('label.form-label', { for: input.id }, field.label),
    buildElement('div.form-control', parts.length ? parts : input),
    help,
  );
}

function helpText(field: FormField, input: HTMLElement): HTMLElement | null {
  if (!field.help) return null;
  const help = buildElement('p.form-help', { id: `help-${randomToken()}` }, field.help);
  // Links the help text to the control, so screen readers announce it on focus.
  input.setAttribute('aria-describedby', help.id);
  return help;
}

function checkbox(field: FormField): FieldControl {
  const input = buildElement('input', { type: 'checkbox', checked: !!field.value });
  const el = buildElement(
    'div.form-check',
    buildElement('label', input, field.label),
    helpText(field, input),
  );
  return {
    field,
    el,
    input,
    get: () => input.checked,
    set: value => {
      input.checked = !!value;
    },
  };
}

function radioGroup(field: FormField): FieldControl {
  // Radio buttons with the same name exclude each other, so each group needs a name of its own,
  // even if two dialogs have the same fields.
  const name = `radio-${randomToken()}`;
  const inputs = (field.options ?? []).map(option =>
    buildElement('input', { type: 'radio', name, value: String(option.value) }),
  );
  const group = buildElement(
    'div.form-radios',
    { role: 'radiogroup', 'aria-labelledby': `${name}-label` },
    inputs.map((input, i) => buildElement('label', input, field.options![i].label)),
  );
  // Compares as strings, so the number 2 selects the option "2". A value without a match clears
  // every button, and `get` then returns undefined.
  const set = (value: unknown): void => {
    for (const input of inputs) input.checked = input.value === String(value);
  };
  // A missing or empty value selects the first option.
  if (field.value == null || field.value === '') set(field.options?.[0]?.value);
  else set(field.value);
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', { id: `${name}-label` }, field.label),
    buildElement('div.form-control', group),
    helpText(field, group),
  );
  const get = () => inputs.find(input => input.checked)?.value;
  return { field, el, input: inputs[0] ?? group, get, set };
}

function dropDown(field: FormField): FieldControl {
  const options = field.options ?? [];
  const input = buildElement('select', optionElements(options));
  // Compares as strings, too, but a value without a match leaves the selection as it is. The index
  // is valid only if `optionElements` keeps the order of the options.
  const set = (value: unknown): void => {
    const index = options.findIndex(option => String(option.value) === String(value));
    if (index >= 0) input.selectedIndex = index;
  };
  set(field.value);
  return { field, el: row(field, input), input, get: () => input.value, set };
}

function slider(field: FormField): FieldControl {
  const { min = 0, max = 100, step = 1 } = field;
  const input = buildElement('input', { type: 'range', min, max, step, value: String(field.value ?? min) });
  const readOut = buildElement('output.form-value');
  const show = (): void => {
    readOut.textContent = input.value + (field.unit ?? '');
  };
  show();
  input.addEventListener('input', show);
  return {
    field,
    el: row(field, input, input, readOut),
    input,
    get: () => input.valueAsNumber,
    // Setting the value in code fires no `input` event, so the read-out has to be updated here.
    set: value => {
      input.value = String(value);
      show();
    },
  };
}

function referencePoint(field: FormField): FieldControl {
  const point = refPointField({ value: field.value as RefPoint | undefined, label: field.label });
  return {
    field,
    el: row(field, point.el),
    input: point.el.querySelector('button')!,
    get: point.get,
    set: value => point.set(value as RefPoint),
  };
}

/**
 * Also covers text areas and colors. A color input can't be empty, so it starts with black if
 * there is no value.
 */
function text(field: FormField): FieldControl {
  const value = field.value == null ? '' : String(field.value);
  const { placeholder } = field;
  const input =
    field.type === 'textarea'
      ? buildElement('textarea', { rows: field.rows ?? 4, placeholder, value })
      : field.type === 'color'
        ? buildElement('input', { type: 'color', value: value || '#000000' })
        : buildElement('input', { type: 'text', placeholder, value });
  return {
    field,
    el: row(field, input),
    input,
    get: () => input.value,
    set: next => {
      input.value = next == null ? '' : String(next);
    },
  };
}

/** Creates a text field for numbers, with an optional slider and dial. */
function number(field: FormField, unit: string): FieldControl {
  const { type, step = 1, min = -Infinity, max = Infinity, integer } = field;
  // Stored length = displayed number × factor. With a factor of 72, the slider position 1.5 stands
  // for a stored 108. Other types and unknown units use 1.
  const factor = type === 'length' ? (UNITS[unit]?.factor ?? 1) : 1;
  const input = buildElement('input.form-number', {
    type: 'text',
    inputmode: 'decimal',
    autocomplete: 'off',
    spellcheck: 'false',
  });
  const content = numericText(
    input,
    value => formatNumber(field, value, unit),
    typed => {
      const value = type === 'length' ? parseLength(typed, unit) : evaluateExpression(typed);
      // Rounds after the expression is evaluated, so a result of 2.6 becomes 3. NaN stays NaN and
      // is still rejected.
      return integer ? Math.round(value) : value;
    },
  );
  const signal = (event: 'input' | 'change') => input.dispatchEvent(new Event(event, { bubbles: true }));
  // The common path for slider, dial and arrow keys: it writes the text, then fires a bubbling
  // `input` on it. That event runs `follow`, which aligns the slider and dial, and then reaches
  // the form.
  const take = (value: number): void => {
    content.show(value);
    signal('input');
  };

  // The slider's limits and step are in the displayed unit, unlike `min` and `max`. It is left out
  // of the tab order because the text field offers the arrow keys.
  const range = field.slider
    ? buildElement('input', {
        type: 'range',
        min: field.slider[0],
        max: field.slider[1],
        step: field.sliderStep ?? 'any',
        tabindex: '-1',
        'aria-label': `${field.label} slider`,
      })
    : null;
  const dial = field.dial ? angleDial(field.label, take) : null;
  const follow = (): void => {
    const value = content.read();
    // During unfinished typing, the slider and dial stay at the last usable value.
    if (!Number.isFinite(value)) return;
    if (range) range.valueAsNumber = value / factor;
    dial?.set(value);
  };
  const set = (value: unknown): void => {
    // Without a number, a plain number field becomes blank, because `formatNumber` turns NaN into
    // empty text. The other types show zero.
    content.show(isFiniteNumber(value) ? value : type === 'number' ? Number.NaN : 0);
    follow();
  };

  // To the form, moving the slider looks like a change of the text.
  range?.addEventListener('input', event => {
    event.stopPropagation();
    take(roundTo(range.valueAsNumber * factor, 4));
  });
  range?.addEventListener('change', event => {
    event.stopPropagation();
    signal('change');
  });
  input.addEventListener('input', follow);
  // Replaces a typed expression by its formatted result on leaving. Unusable text stays, so the
  // user can correct it.
  input.addEventListener('blur', () => {
    const value = content.read();
    if (Number.isFinite(value)) content.show(value);
  });
  input.addEventListener('keydown', event => {
    const value = content.read();
    const steps = arrowSteps(event);
    if (!steps || !Number.isFinite(value)) return;
    event.preventDefault();
    // `step` counts in the displayed unit: with a factor of 72 and a step of 1, one step up from
    // 72 gives 144. Clamping comes after rounding, so the result can't leave the limits, which are
    // in stored units.
    take(clamp(roundTo(value + steps * step * factor, 10), min, max));
  });

  // Must come after the slider and dial are created, since it also positions them.
  set(field.value);
  const parts = [range, input, dial?.el].filter(part => !!part);
  return { field, el: row(field, input, ...parts), input, get: content.read, set };
}

/**
 * Angles and percentages get three decimals by default, so 12.34567 is shown as 12.346°. Plain
 * numbers are shown unrounded, and `digits` doesn't affect them.
 */
function formatNumber({ type, digits }: FormField, value: number, unit: string): string {
  if (!Number.isFinite(value)) return '';
  if (type === 'length') return formatLength(value, unit, { digits });
  if (type === 'angle') return `${roundTo(value, digits ?? 3)}°`;
  if (type === 'percent') return `${roundTo(value, digits ?? 3)}%`;
  return String(value);
}
