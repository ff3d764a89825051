import { clamp } from '../../base/numbers';
import { evaluateExpression, formatLength, parseLength } from '../../core/document/units';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { formKit } from '../../shell/ui/form-kit';
import { numericText } from '../../shell/ui/numeric-text';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { optionElements, type SelectOption } from '../../shell/ui/small-controls';
import './settings.css';

type KeyOf<S, V> = { [K in keyof S]-?: S[K] extends V ? K : never }[keyof S];

/** The source of a control's value: a key of the settings, or functions that compute and change it. */
export type Source<S, V> = KeyOf<S, V> | { get(values: S): V; change(value: V, values: S): Partial<S> };

export interface ControlOptions<S> {
  /** An accessible name, for controls whose caption isn't sufficient. */
  name?: string;
  disabled?(values: S): boolean;
}

export interface NumberOptions<S> extends ControlOptions<S> {
  min: number;
  max: number;
  /** The value for invalid input. By default, the previous value is kept. */
  usual?: number;
}

type Choices<S> = readonly SelectOption[] | ((values: S) => readonly SelectOption[]);

/**
 * Builds the controls of a large dialog that edits one settings record. Controls are created once and updated
 * on every change, so that they keep the focus.
 */
export class SettingsForm<S extends object> {
  values: S;
  /** The unit for displayed lengths. The settings themselves are in points. */
  readonly unit: string;
  private readonly changed: { call(): void };
  private readonly parts: { follow(values: S): void }[] = [];

  constructor(values: S, { unit = 'pt', onChange }: { unit?: string; onChange(): void }) {
    this.values = values;
    this.unit = unit;
    this.changed = { call: onChange };
  }

  /** Changes settings and updates all controls. */
  change(change: Partial<S>): void {
    this.values = { ...this.values, ...change };
    this.refresh();
    this.changed.call();
  }

  refresh(): void {
    for (const part of this.parts) part.follow(this.values);
  }

  /** Registers a callback for the settings. It is called by `refresh` and after every change. */
  follow(follow: (values: S) => void): void {
    this.parts.push({ follow });
  }

  /** Shows or hides an element depending on the settings. */
  shown(el: HTMLElement, isShown: (values: S) => boolean): HTMLElement {
    this.follow(values => {
      el.hidden = !isShown(values);
    });
    return el;
  }

  help(text: (values: S) => string): HTMLElement {
    const el = buildElement('p.settings-help');
    this.follow(values => {
      el.textContent = text(values);
    });
    return el;
  }

  check(label: string, source: Source<S, boolean>, options: ControlOptions<S> = {}): HTMLElement {
    const { get, set } = this.access(source);
    const input: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      onchange: () => set(input.checked),
    });
    this.attach(input, options, values => {
      input.checked = get(values);
    });
    return buildElement('div.form-check', buildElement('label', input, label));
  }

  select(source: Source<S, string>, choices: Choices<S>, options: ControlOptions<S> = {}): HTMLSelectElement {
    const { get, set } = this.access(source);
    const el: HTMLSelectElement = buildElement('select', { onchange: () => set(el.value) });
    let listed = '';
    this.attach(el, options, values => {
      const offered = typeof choices === 'function' ? choices(values) : choices;
      const list = JSON.stringify(offered);
      if (list !== listed) el.replaceChildren(...optionElements(offered));
      listed = list;
      el.value = get(values);
    });
    return el;
  }

  /** Builds a segmented control, which shows all choices at once. */
  segments<V extends string>(
    label: string,
    source: Source<S, string>,
    choices: readonly { value: V; label: string }[],
    options: ControlOptions<S> = {},
  ): HTMLElement {
    const { get, set } = this.access(source);
    const control = segmentedControl<string>(label, choices, null, set);
    const buttons = [...control.el.querySelectorAll('button')];
    this.follow(values => {
      control.set(get(values));
      for (const button of buttons) button.disabled = !!options.disabled?.(values);
    });
    return control.el;
  }

  number(source: Source<S, number>, options: NumberOptions<S>): HTMLInputElement {
    return this.numeric(source, options, { format: String, parse: evaluateExpression });
  }

  length(source: Source<S, number>, options: NumberOptions<S>): HTMLInputElement {
    const { unit } = this;
    return this.numeric(source, options, {
      format: points => formatLength(points, unit),
      parse: text => parseLength(text, unit),
    });
  }

  /** Builds a row with a caption and its controls. */
  row(label: string, ...controls: ElementChild[]): HTMLElement {
    return formKit.row(label, buildElement('div.settings-controls', controls));
  }

  private numeric(
    source: Source<S, number>,
    options: NumberOptions<S>,
    { format, parse }: { format(value: number): string; parse(text: string): number },
  ): HTMLInputElement {
    const { min, max, usual = Number.NaN } = options;
    const { get, set } = this.access(source);
    const input: HTMLInputElement = buildElement('input.form-number', {
      type: 'text',
      inputmode: 'decimal',
      autocomplete: 'off',
      spellcheck: 'false',
      oninput: () => take(text.read()),
      onblur: () => {
        if (!text.edited()) return;
        const typed = text.read();
        if (!Number.isFinite(typed)) take(usual);
        text.show(get(this.values));
      },
    });
    const text = numericText(input, format, parse);
    const take = (value: number): void => {
      if (Number.isFinite(value)) set(clamp(value, min, max));
    };
    this.attach(input, options, values => text.follow(get(values)));
    return input;
  }

  private attach(
    control: HTMLInputElement | HTMLSelectElement,
    { name, disabled }: ControlOptions<S>,
    follow: (values: S) => void,
  ): void {
    if (name) control.ariaLabel = name;
    this.follow(values => {
      control.disabled = !!disabled?.(values);
      follow(values);
    });
  }

  private access<V>(source: Source<S, V>): { get(values: S): V; set(value: V): void } {
    if (typeof source !== 'object')
      return {
        get: values => values[source] as V,
        set: value => this.change({ [source]: value } as Partial<S>),
      };
    return {
      get: values => source.get(values),
      set: value => this.change(source.change(value, this.values)),
    };
  }
}

/** Builds a group of settings with a heading. */
export function settingsGroup(title: string, ...content: ElementChild[]): HTMLElement {
  return buildElement(
    'div.settings-group',
    { role: 'group', 'aria-label': title },
    buildElement('h3', title),
    content,
  );
}

/** Builds a list of labels and values. */
export function settingsSummary(rows: readonly (readonly [label: string, text: string])[]): HTMLElement {
  return buildElement(
    'dl.settings-summary',
    rows.flatMap(([label, text]) => [buildElement('dt', label), buildElement('dd', text)]),
  );
}

/** Builds a list of warnings. */
export function settingsWarnings(warnings: readonly string[]): HTMLElement {
  return warnings.length
    ? buildElement(
        'ul.settings-warnings',
        warnings.map(warning => buildElement('li', warning)),
      )
    : buildElement('p', 'None.');
}
