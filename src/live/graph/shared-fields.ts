import { isEqual } from '../../base/equal';
import { clamp } from '../../base/numbers';
import { buildElement } from '../../shell/ui/build-element';
import type { AnswerField } from '../../shell/ui/dialog-types';
import { formKit } from '../../shell/ui/form-kit';
import { numberField } from '../../shell/ui/number-field';
import { acceptsValue } from '../../shell/ui/recorded-answer';
import type { SelectOption } from '../../shell/ui/small-controls';

/** One row of a dialog about several objects. Lengths are in points. */
export interface SharedField<V extends object> {
  key: keyof V & string;
  label: string;
  type: 'checkbox' | 'select' | 'text' | 'number' | 'length' | 'percent';
  /** What a list offers. */
  options?: readonly SelectOption[];
  /** The lines that a list shows at a time. */
  lines?: number;
  min?: number;
  max?: number;
  whole?: boolean;
  /** Whether the row is of use while the objects are like this; what differs among them is absent. */
  when?(values: Partial<V>): boolean;
}

interface Row {
  el: HTMLElement;
  refresh(): void;
}

/**
 * The controls of a dialog about several objects at a time: what differs among them shows nothing, and only what is changed
 * in the dialog becomes the same for all.
 */
export class SharedFields<V extends object> {
  /** What the objects have in common, and what was entered since. */
  values: Partial<V>;
  private readonly before: Partial<V>;
  private readonly first: V;
  private readonly changed: () => void;
  private readonly rows: Row[] = [];
  private readonly fields = new Map<string, SharedField<V>>();

  constructor(objects: readonly V[], changed: () => void) {
    const [first, ...others] = objects;
    const isShared = ([key, value]: [string, unknown]) =>
      others.every(other => isEqual(other[key as keyof V], value));
    this.before = Object.fromEntries(Object.entries(first).filter(isShared)) as Partial<V>;
    this.values = this.before;
    this.first = first;
    this.changed = changed;
  }

  /** What an answer of the dialog changes. */
  changes(answer: Partial<V>): Partial<V> {
    const differs = ([key, value]: [string, unknown]) =>
      value !== undefined && !isEqual(value, this.before[key as keyof V]);
    return Object.fromEntries(Object.entries(answer).filter(differs)) as Partial<V>;
  }

  set<K extends keyof V & string>(key: K, value: V[K]): void {
    this.values = { ...this.values, [key]: value };
    this.refresh();
    this.changed();
  }

  refresh(): void {
    for (const { refresh } of this.rows) refresh();
  }

  row(field: SharedField<V>): HTMLElement {
    const { key, label, when } = field;
    this.fields.set(key, field);
    const control = this.control(field, value => this.set(key, value as V[typeof key]));
    const el = field.type === 'checkbox' ? control.el : formKit.row(label, control.el);
    const refresh = () => {
      el.hidden = !!when && !when(this.values);
      control.show(this.values[key]);
    };
    refresh();
    this.rows.push({ el, refresh });
    return el;
  }

  /** What an answer holds: what differs may stay as it is. */
  answerFields(): AnswerField[] {
    return [...this.fields.values()].map(({ key, label, type, options, min, max }) => {
      const field: AnswerField = { key, label, type, options, min, max };
      const value = this.before[key];
      if (value !== undefined) return { ...field, value };
      return { ...field, accepts: given => given === undefined || acceptsValue(field, given) };
    });
  }

  private control(
    { key, label, type, options = [], lines, min, max, whole }: SharedField<V>,
    enter: (value: unknown) => void,
  ): { el: HTMLElement; show(value: unknown): void } {
    if (type === 'checkbox') {
      const { el, input } = formKit.checkbox(label, false, { onchange: () => enter(input.checked) });
      const show = (value: unknown) => {
        input.indeterminate = value === undefined;
        input.checked = !!value;
      };
      return { el, show };
    }
    if (type === 'select') {
      const el = formKit.select(options, '');
      if (lines) {
        el.size = lines;
        el.classList.add('graph-list');
      }
      el.addEventListener('change', () => enter(el.value));
      return {
        el,
        show(value) {
          el.selectedIndex = options.findIndex(option => option.value === value);
        },
      };
    }
    if (type === 'text') {
      const el: HTMLInputElement = buildElement('input', { type: 'text', oninput: () => enter(el.value) });
      const show = (value: unknown) => {
        el.placeholder = value === undefined ? 'Mixed' : '';
        if (el.value !== (value ?? '')) el.value = String(value ?? '');
      };
      return { el, show };
    }
    const field = numberField({
      ...{ kind: type, ariaLabel: label, unit: 'pt', width: 76, digits: 9, min, max },
      onCommit: value => enter(whole ? Math.round(value) : value),
      // Where they differ, the arrow keys begin at the first one: all of them are to become the same.
      onStep: by => enter(clamp(Number(this.first[key]) + by, min ?? -Infinity, max ?? Infinity)),
    });
    // The field keeps its keys to itself, but Enter answers the dialog here as everywhere.
    field.input.addEventListener('keydown', event => {
      if (event.key === 'Enter') field.el.dispatchEvent(new KeyboardEvent('keydown', event));
    });
    return { el: field.el, show: value => field.set((value as number | undefined) ?? 'mixed') };
  }
}
