import { clamp, isFiniteNumber, roundTo } from '../../base/numbers';
import { randomToken } from '../../base/random';
import { evaluateExpression } from '../../core/document/units';
import type { BrushRange, BrushVariation, VariationMode } from '../../engines/brushes/brush';
import { makeBrushRange, makeBrushVariation } from '../../engines/brushes/brush-types';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import type { FormField } from '../../shell/ui/dialog-types';
import { fieldControl } from '../../shell/ui/form-fields';
import { arrowSteps, numericText } from '../../shell/ui/numeric-text';
import { selectField } from '../../shell/ui/small-controls';

/** A control for a brush setting. `read` returns NaN for invalid numbers. */
export interface BrushControl<T = unknown> {
  /** Undefined if the control is part of another one. */
  el?: HTMLElement;
  read(): T;
}

/** The range and unit of a numeric setting. */
export interface NumberRange {
  /** Appended to the number: "°", "%" or " pt". */
  unit: string;
  min: number;
  max: number;
  step?: number;
}

const MODES: readonly { value: VariationMode; label: string }[] = [
  { value: 'fixed', label: 'Fixed' },
  { value: 'random', label: 'Random' },
  { value: 'pressure', label: 'Pressure' },
  { value: 'velocity', label: 'Velocity' },
];

export interface NumberInput {
  el: HTMLInputElement;
  read(): number;
  /** Sets a value as if the user had typed it. */
  enter(value: number): void;
}

/** Builds a number field with a unit. Accepts expressions and arrow keys. */
export function numberInput(
  label: string,
  value: number,
  { unit, min, max, step = 1 }: NumberRange,
): NumberInput {
  const el = buildElement('input.form-number', {
    type: 'text',
    inputmode: 'decimal',
    autocomplete: 'off',
    spellcheck: 'false',
    'aria-label': label,
  });
  const text = numericText(
    el,
    shown => `${roundTo(shown, 2)}${unit}`,
    typed => clamp(evaluateExpression(typed), min, max),
  );
  const enter = (next: number): void => {
    text.show(next);
    el.dispatchEvent(new Event('input', { bubbles: true }));
  };
  el.addEventListener('blur', () => {
    const read = text.read();
    if (Number.isFinite(read)) text.show(read);
  });
  el.addEventListener('keydown', event => {
    const steps = arrowSteps(event);
    if (!steps) return;
    event.preventDefault();
    const from = text.read() || 0;
    enter(clamp(roundTo(from + steps * step, 10), min, max));
  });
  text.show(value);
  return { el, read: text.read, enter };
}

/** Builds the controls for a value with a variation and its source. */
export function variationControl(
  label: string,
  setting: Partial<BrushVariation> | number,
  range: NumberRange,
): BrushControl<BrushVariation> {
  const given = { ...makeBrushVariation(0), ...(typeof setting === 'number' ? { value: setting } : setting) };
  const value = numberInput(label, given.value, range);
  const variation = numberInput(`${label} variation`, given.variation, { ...range, min: 0 });
  const mode = modeSelect(`${label} variation mode`, given.mode, variation.el);
  return {
    el: controlRow(label, value.el, mode.el, buildElement('span', 'Variation'), variation.el),
    read: () => ({
      mode: mode.read(),
      value: value.read(),
      variation: mode.read() === 'fixed' ? 0 : variation.read(),
    }),
  };
}

/** Builds the controls for a value range and its source. */
export function rangeControl(
  label: string,
  setting: Partial<BrushRange> | number,
  range: NumberRange,
): BrushControl<BrushRange> {
  const { min: least = 0, max: most, mode: given } = typeof setting === 'number' ? { min: setting } : setting;
  const start = makeBrushRange(least, most, given);
  const min = numberInput(`${label} minimum`, start.min, range);
  const max = numberInput(`${label} maximum`, start.max, range);
  const mode = modeSelect(`${label} mode`, start.mode, max.el);
  return {
    el: controlRow(label, min.el, buildElement('span', 'to'), max.el, mode.el),
    read: () => ({
      mode: mode.read(),
      min: min.read(),
      max: mode.read() === 'fixed' ? min.read() : max.read(),
    }),
  };
}

export function numberControl(label: string, value: number, range: NumberRange): BrushControl<number> {
  const { el, read } = numberInput(label, value, range);
  return { el: controlRow(label, el), read };
}

/** Adapts a standard form control: a slider, list, radio group or checkbox. */
export function formControl<T>(field: FormField & { value: T }): BrushControl<T> & { el: HTMLElement } {
  const control = fieldControl(field, 'pt');
  return { el: control.el, read: () => control.get() as T };
}

/** Builds a row of controls with a common label. */
export function controlRow(label: string, ...controls: ElementChild[]): HTMLElement {
  const id = `brush-${randomToken()}`;
  return buildElement(
    'div.form-row',
    { role: 'group', 'aria-labelledby': id },
    buildElement('span.form-label', { id }, label),
    buildElement('div.form-control', controls),
  );
}

/** Whether all numbers in a setting are valid. */
export function isComplete(setting: unknown): boolean {
  if (typeof setting === 'number') return isFiniteNumber(setting);
  if (typeof setting !== 'object' || setting === null) return true;
  return Object.values(setting).every(part => typeof part !== 'number' || Number.isFinite(part));
}

/** Builds the list of variation sources. Disables `other` for fixed values. */
function modeSelect(label: string, value: VariationMode, other: HTMLInputElement) {
  const { el } = selectField(label, MODES, value);
  const read = () => el.value as VariationMode;
  const refresh = (): void => {
    other.disabled = read() === 'fixed';
  };
  el.addEventListener('change', refresh);
  refresh();
  return { el, read };
}
