import { clamp, isFiniteNumber, roundTo } from '../../base/numbers';
import type { Mixed } from '../../core/document/paint-types';
import { evaluateExpression, formatLength, parseLength } from '../../core/document/units';
import { holdStep } from '../../editing/operations/held-step';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { MenuItem } from '../../shell/commands/menu-types';
import { popupMenu } from '../../shell/commands/popup-menu';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { arrowSteps, numericText } from '../../shell/ui/numeric-text';
import './type-controls.css';
import './type-icons';

/** A number, one of the field's keywords, or null for "Auto". */
export type TypeValue = number | string | null;

export interface TypeNumberFieldOptions {
  /** The accessible name and tooltip. */
  label: string;
  iconName: string;
  /** `pt` is a length that is stored in points and displayed in `units`. */
  kind?: 'pt' | 'number' | 'percent' | 'angle';
  units?(): string;
  /** The values in the menu. Null is "Auto", and "-" a separator. */
  presets?: readonly (TypeValue | '-')[];
  /** Whether "Auto" is allowed. */
  auto?: boolean;
  /** Keywords that are allowed as values. */
  words?: readonly { value: string; label: string }[];
  min?: number;
  max?: number;
  /** In points for lengths, regardless of the displayed unit. */
  step?: number;
  onCommit(value: TypeValue): unknown;
  /** Changes different values by the same amount. Without this, mixed values can't be stepped. */
  onStep?(amount: number): unknown;
}

export interface TypeNumberField {
  el: HTMLElement;
  input: HTMLInputElement;
  /** `autoValue` is the current result of "Auto" and shown in parentheses. */
  set(value: TypeValue | Mixed | undefined, state?: { autoValue?: number }): void;
}

/**
 * A text field for a type attribute, with a menu of common values. Unlike other number fields, it accepts
 * words, and its steps are points in every unit.
 */
export function typeNumberField(app: App, options: TypeNumberFieldOptions): TypeNumberField {
  return new Field(app, options);
}

class Field implements TypeNumberField {
  readonly input: HTMLInputElement = buildElement('input.number-text', {
    type: 'text',
    autocomplete: 'off',
    spellcheck: 'false',
    onfocus: () => this.input.select(),
    onblur: () => this.text.edited() && this.commit(),
    onkeydown: event => this.onKeyDown(event),
  });
  readonly el: HTMLElement;
  private readonly app: App;
  private readonly options: TypeNumberFieldOptions;
  private readonly text = numericText<string | null>(
    this.input,
    value => this.format(value),
    typed => this.parse(typed),
  );
  /** NaN if there is no common value. */
  private value: TypeValue = Number.NaN;
  private autoValue: number | undefined;

  constructor(app: App, options: TypeNumberFieldOptions) {
    this.app = app;
    this.options = options;
    const { label, iconName, presets } = options;
    this.input.setAttribute('aria-label', label);
    this.el = buildElement(
      'div.type-field',
      buildElement('span.type-field-icon', { 'data-tip': label }, icon(iconName, 16)),
      this.input,
      presets && this.presetButton(presets),
    );
  }

  set(value: TypeValue | Mixed | undefined, { autoValue }: { autoValue?: number } = {}): void {
    const isMixed = value === MIXED;
    this.value = isMixed || value === undefined ? Number.NaN : value;
    this.autoValue = autoValue;
    this.input.placeholder = isMixed ? 'Mixed' : '';
    this.text.follow(this.value);
  }

  private format(value: TypeValue): string {
    const { kind = 'pt', auto, words = [] } = this.options;
    if (Number.isNaN(value) || (value === null && !auto)) return '';
    if (value === null) return this.autoValue === undefined ? 'Auto' : `(${this.format(this.autoValue)})`;
    if (typeof value === 'string') return words.find(word => word.value === value)?.label ?? value;
    if (kind === 'pt') return formatLength(value, this.unit, this.unit === 'pt' ? { digits: 2 } : {});
    return `${roundTo(value, 2)}${{ number: '', percent: '%', angle: '°' }[kind]}`;
  }

  private get unit(): string {
    return this.options.units?.() ?? 'pt';
  }

  /** Returns NaN if the text is invalid. */
  private parse(typed: string): TypeValue {
    const { kind = 'pt', auto, words = [], min = -Infinity, max = Infinity } = this.options;
    const text = typed.trim().replace(/^\((.*)\)$/, '$1');
    const same = (other: string) => other.toLowerCase() === text.toLowerCase();
    const word = words.find(each => same(each.value) || same(each.label));
    if (word) return word.value;
    if (auto && (!text || same('auto'))) return null;
    const number =
      kind === 'pt' ? parseLength(text, this.unit) : evaluateExpression(text.replaceAll(/[%°]/g, ''));
    return Number.isFinite(number) ? clamp(number, min, max) : Number.NaN;
  }

  /** Returns the entered value. The displayed result of "Auto" counts as a number. */
  private read(): TypeValue {
    return this.text.read() ?? this.parse(this.input.value);
  }

  private commit(): void {
    const value = this.read();
    if (Number.isNaN(value) || value === this.value) this.text.show(this.value);
    else this.take(value);
  }

  private take(value: TypeValue): void {
    this.value = value;
    this.text.show(value);
    this.options.onCommit(value);
  }

  private onKeyDown(event: KeyboardEvent): void {
    event.stopPropagation();
    const steps = arrowSteps(event);
    if (event.key === 'Enter') {
      this.commit();
      this.input.select();
    } else if (event.key === 'Escape') {
      this.text.show(this.value);
      this.input.blur();
    } else if (steps) {
      event.preventDefault();
      if (!event.repeat) holdStep('key');
      this.stepBy(steps);
    }
  }

  private stepBy(steps: number): void {
    const { step = 1, min = -Infinity, max = Infinity, onStep } = this.options;
    // With different font sizes, "Auto" has several results.
    const differs = this.input.placeholder || (this.value === null && this.autoValue === undefined);
    if (differs && !this.text.edited()) {
      onStep?.(steps * step);
      return;
    }
    const from = [this.read(), this.value, 0].find(isFiniteNumber)!;
    this.take(clamp(from + steps * step, min, max));
  }

  private presetButton(presets: readonly (TypeValue | '-')[]): HTMLElement {
    const label = `${this.options.label} presets`;
    const items = (): MenuItem[] =>
      presets.map(preset =>
        preset === '-'
          ? { type: 'sep' }
          : {
              type: 'cmd',
              label: preset === null ? 'Auto' : this.format(preset),
              choice: true,
              checked: preset === this.value,
              run: () => this.take(preset),
            },
      );
    const button: HTMLButtonElement = buildElement(
      'button.type-field-presets',
      {
        type: 'button',
        'aria-label': label,
        'aria-haspopup': 'menu',
        onclick: () => {
          const { left, bottom } = button.getBoundingClientRect();
          popupMenu(this.app, items(), { x: left - 60, y: bottom + 2, anchor: button, label });
        },
      },
      icon('chevron-down', 12),
    );
    return button;
  }
}
