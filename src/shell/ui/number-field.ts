import { clamp, isFiniteNumber, roundTo } from '../../base/numbers';
import { randomToken } from '../../base/random';
import type { Mixed } from '../../core/document/paint-types';
import { evaluateExpression, formatLength, parseLength, UNITS } from '../../core/document/units';
import { holdStep } from '../../editing/operations/held-step';
import { buildElement } from './build-element';
import { followPointer } from './follow-pointer';
import { icon } from './icons';
import { arrowSteps, numericText } from './numeric-text';
import './number-field.css';

export type NumberFieldValue = number | Mixed | null | undefined;

export interface NumberFieldOptions {
  label?: string;
  /** Lengths are always in points, regardless of `unit`. */
  kind?: 'length' | 'angle' | 'percent' | 'number';
  value?: NumberFieldValue;
  unit?: string;
  /**
   * `live` is true while the label is dragged or an arrow key is held. These values belong to one gesture.
   */
  onCommit?(value: number, info: { live: boolean }): unknown;
  /**
   * Also calls `onCommit` if the entered value is unchanged, because other selected objects may have
   * different values.
   */
  takesSame?: boolean;
  /**
   * Called by arrow keys if the field shows mixed values, with the amount to add to each. Without it,
   * stepping starts at 0.
   */
  onStep?(amount: number): unknown;
  /** Called for every change of the text, with NaN if it isn't a number. */
  onInput?(value: number): unknown;
  /** In the unit of the field. */
  step?: number;
  min?: number;
  max?: number;
  /** Rounds what the user types to a whole number. */
  integer?: boolean;
  /** An icon instead of the label, which becomes the tooltip. */
  icon?: string;
  /** Width of the text field, in pixels or as a CSS value. */
  width?: number | string;
  ariaLabel?: string;
  digits?: number;
}

export interface NumberField {
  el: HTMLElement;
  input: HTMLInputElement;
  set(value: NumberFieldValue): void;
  setUnit(unit: string): void;
}

/** Distance at which a press on the label becomes a drag, in pixels. */
const DRAG_THRESHOLD = 2;

const PERCENTAGE = /^[\d.,\s]+%\s*$/;

/**
 * Creates a number field. The value can be typed, with units and arithmetic, changed with the arrow keys or
 * dragged on the label. `onCommit` is only called for user input.
 */
export function numberField(options: NumberFieldOptions): NumberField {
  const { kind = 'length', label = '', step = 1, digits, integer } = options;
  const { min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY } = options;
  let unit = options.unit ?? 'pt';

  const input = buildElement('input.number-text', {
    type: 'text',
    id: `nf-${randomToken()}`,
    inputmode: 'decimal',
    autocomplete: 'off',
    spellcheck: 'false',
    'aria-label': options.ariaLabel ?? (label || null),
    style: { width: typeof options.width === 'number' ? `${options.width}px` : options.width },
  });
  const caption = buildElement(
    'label.number-caption',
    { for: input.id, 'data-tip': options.icon && label },
    options.icon ? icon(options.icon, 14) : label,
  );
  const el = buildElement('div.number-field', (label || options.icon) && caption, input);

  const format = (value: number): string => {
    if (!Number.isFinite(value)) return '';
    if (kind === 'length') return formatLength(value, unit, { digits });
    if (kind === 'angle') return `${roundTo(value, digits ?? 2)}°`;
    if (kind === 'percent') return `${roundTo(value, digits ?? 1)}%`;
    return String(roundTo(value, digits ?? 3));
  };
  let stored = Number.NaN;
  /** Parses a length. A percentage refers to the current value. */
  const lengthOf = (typed: string): number =>
    PERCENTAGE.test(typed) ? (evaluateExpression(typed) / 100) * stored : parseLength(typed, unit);
  const text = numericText(input, format, typed => {
    const value = kind === 'length' ? lengthOf(typed) : evaluateExpression(typed);
    return integer ? Math.round(value) : value;
  });

  const set = (value: NumberFieldValue): void => {
    stored = isFiniteNumber(value) ? value : Number.NaN;
    input.placeholder = value === 'mixed' ? 'Mixed' : '';
    text.follow(stored);
  };

  /** Updates the field before calling `onCommit`, so that the callback can replace the value. */
  const take = (value: number, live = false): void => {
    stored = value;
    text.show(value);
    options.onCommit?.(value, { live });
  };

  let isSameTyped = false;
  const commit = (): void => {
    const typed = text.read();
    const value = clamp(typed, min, max);
    const isNew = isSameTyped || (text.edited() && value !== stored);
    isSameTyped = false;
    if (isNew && Number.isFinite(typed)) take(value);
    else text.show(stored);
  };

  const stepSize = () => step * (kind === 'length' ? (UNITS[unit]?.factor ?? 1) : 1);
  /** Returns a value changed by a number of steps. */
  const stepped = (from: number, steps: number): number => clamp(from + steps * stepSize(), min, max);

  input.addEventListener('input', () => {
    isSameTyped = !!options.takesSame;
    options.onInput?.(text.read());
  });
  input.addEventListener('focus', () => input.select());
  input.addEventListener('blur', commit);
  input.addEventListener('keydown', event => {
    event.stopPropagation();
    const steps = arrowSteps(event);
    if (event.key === 'Enter') {
      commit();
      input.select();
    } else if (event.key === 'Escape') {
      isSameTyped = false;
      text.show(stored);
      input.blur();
    } else if (steps) {
      event.preventDefault();
      if (!event.repeat) holdStep('key');
      const base = [text.read(), stored].find(Number.isFinite);
      if (base === undefined && options.onStep) options.onStep(steps * stepSize());
      else take(stepped(base ?? 0, steps), true);
    }
  });
  scrubOnCaption(caption, input, {
    value: () => stored,
    move: (from, steps) => take(stepped(from, steps), true),
  });

  set(options.value);
  return {
    el,
    input,
    set,
    setUnit(next) {
      if (next === unit) return;
      unit = next;
      text.show(stored);
    },
  };
}

interface Scrubbing {
  value(): number;
  move(from: number, steps: number): void;
}

/**
 * Lets the user drag the label sideways to change the value, by one step every two pixels, or ten with Shift.
 * A click focuses the text.
 */
function scrubOnCaption(caption: HTMLElement, input: HTMLInputElement, { value, move }: Scrubbing): void {
  let dragged = false;
  caption.addEventListener('pointerdown', press => {
    dragged = false;
    const from = value();
    if (press.button !== 0 || input.disabled || !Number.isFinite(from)) return;
    followPointer(caption, press, event => {
      const distance = event.clientX - press.clientX;
      dragged ||= Math.abs(distance) > DRAG_THRESHOLD;
      if (dragged) move(from, Math.round(distance / 2) * (event.shiftKey ? 10 : 1));
    });
  });
  // A click on the label focuses the text field, except at the end of a drag.
  caption.addEventListener('click', event => dragged && event.preventDefault());
}
