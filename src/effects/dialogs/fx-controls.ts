import { clamp, isFiniteNumber } from '../../base/numbers';
import { UNITS } from '../../core/document/units';
import { buildElement } from '../../shell/ui/build-element';
import type { FormField } from '../../shell/ui/dialog-types';
import { headedGroup } from '../../shell/ui/form-dialog';
import { fieldControl } from '../../shell/ui/form-fields';
import { refPointField } from '../../shell/ui/reference-point';

/** A control of an effect dialog with its label. */
export interface FxControl<T> {
  readonly el: HTMLElement;
  /** The focusable element. */
  readonly field: HTMLElement;
  get(): T;
  /** Sets the value without calling `onInput`. */
  set(value: T): void;
}

export interface FxNumberOptions {
  label: string;
  value: number;
  kind?: 'number' | 'percent' | 'length' | 'angle';
  /** The displayed unit of lengths. Values are in points. */
  unit?: string;
  min?: number;
  max?: number;
  /** The step of the arrow keys, in points for lengths. Defaults to one displayed unit. */
  step?: number;
  /** The number of decimals. Defaults to the usual one for this kind of value. */
  digits?: number;
  integer?: boolean;
  onInput?(value: number): void;
}

export interface FxSliderOptions extends FxNumberOptions {
  min: number;
  max: number;
  /** Limits of the text field, if they differ from those of the slider. */
  fieldMin?: number;
  fieldMax?: number;
  /** Captions for both ends of the slider. */
  ends?: readonly [string, string];
}

/** Builds a slider with a text field, which can have wider limits. */
export function fxSlider(options: FxSliderOptions): FxControl<number> {
  const { min, max, step = 1, fieldMin = min, fieldMax = max, ends } = options;
  const factor = unitFactor(options);
  const control = numberControl(
    { ...options, step, min: fieldMin, max: fieldMax },
    { slider: [min / factor, max / factor], sliderStep: step / factor },
  );
  if (ends) {
    const captions = ends.map(text => buildElement('span', text));
    control.el.append(buildElement('div.fx-ends', captions));
  }
  return control;
}

export function fxNumberField(options: FxNumberOptions): FxControl<number> {
  return numberControl(options);
}

const DIGITS: Partial<Record<NonNullable<FxNumberOptions['kind']>, number>> = { percent: 1, angle: 2 };

/** Returns the size of the displayed unit in points. */
function unitFactor({ kind, unit = 'pt' }: FxNumberOptions): number {
  return kind === 'length' ? (UNITS[unit]?.factor ?? 1) : 1;
}

/** Ignores invalid text. The field shows the last valid value again when it loses the focus. */
function numberControl(options: FxNumberOptions, slider: Partial<FormField> = {}): FxControl<number> {
  const { label, kind = 'number', unit = 'pt', min = -Infinity, max = Infinity, step, integer } = options;
  const { digits = DIGITS[kind] } = options;
  const sound = (value: number) => clamp(integer ? Math.round(value) : value, min, max);
  let current = sound(options.value);
  const control = fieldControl(
    {
      label,
      type: kind,
      value: current,
      min,
      max,
      step: step && step / unitFactor(options),
      digits,
      ...slider,
    },
    unit,
  );
  const { el, input } = control;
  input.addEventListener('input', () => {
    const value = control.get();
    const isNumber = isFiniteNumber(value);
    input.ariaInvalid = isNumber ? null : 'true';
    if (!isNumber) return;
    current = sound(value);
    options.onInput?.(current);
  });
  const set = (value: number): void => {
    current = sound(value);
    input.ariaInvalid = null;
    control.set(current);
  };
  input.addEventListener('blur', () => set(current));
  return { el, field: input, get: () => current, set };
}

export interface FxChoiceOptions<T extends string> {
  label: string;
  value: T;
  options: readonly { readonly value: T; readonly label: string }[];
  onChange?(value: T): void;
}

export function fxRadioGroup<T extends string>(options: FxChoiceOptions<T>): FxControl<T> {
  return choice('radio', options);
}

export function fxSelect<T extends string>(options: FxChoiceOptions<T>): FxControl<T> {
  return choice('select', options);
}

export function fxCheckbox(options: {
  label: string;
  value: boolean;
  onChange?(value: boolean): void;
}): FxControl<boolean> {
  return choice('checkbox', options);
}

function choice<T>(
  type: 'radio' | 'select' | 'checkbox',
  { onChange, ...field }: Pick<FormField, 'label' | 'options'> & { value: T; onChange?(value: T): void },
): FxControl<T> {
  const control = fieldControl({ type, ...field }, 'pt');
  const get = () => control.get() as T;
  control.el.addEventListener('change', () => onChange?.(get()));
  return { el: control.el, field: control.input, get, set: control.set };
}

/** Builds a group of controls with a heading. */
export function fxGroup(legend: string, ...controls: readonly { el: HTMLElement }[]): { el: HTMLElement } {
  const el = headedGroup(legend);
  el.append(...controls.map(control => control.el));
  return { el };
}

/** Builds a row of checkboxes that wraps if necessary. */
export function fxChecks(...checks: readonly { el: HTMLElement }[]): { el: HTMLElement } {
  return {
    el: buildElement(
      'div.form-checks',
      checks.map(({ el }) => el),
    ),
  };
}

/** Builds a selector for one of nine reference points. Values are relative to the box size. */
export function fxReferencePoint({
  value = [0.5, 0.5],
  onChange,
}: {
  value?: readonly number[];
  onChange?(value: readonly number[]): void;
}): FxControl<readonly number[]> {
  const label = 'Reference point';
  const point = refPointField({
    label,
    value: { x: value[0], y: value[1] },
    onChange: ({ x, y }) => onChange?.([x, y]),
  });
  const get = () => [point.get().x, point.get().y];
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', label),
    buildElement('div.form-control', point.el),
  );
  return { el, field: point.el.querySelector('button')!, get, set: ([x, y]) => point.set({ x, y }) };
}
