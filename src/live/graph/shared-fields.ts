import { deepEqual } from '../../base/equal';
import { clamp } from '../../base/numbers';
import { buildElement } from '../../shell/ui/build-element';
import type { AnswerField } from '../../shell/ui/dialog-types';
import { formKit } from '../../shell/ui/form-kit';
import { numberField } from '../../shell/ui/number-field';
import { acceptsValue } from '../../shell/ui/recorded-answer';
import type { SelectOption } from '../../shell/ui/small-controls';

/** One row of a dialog that edits several objects. Lengths are in points. */
export interface SharedField<V extends object> {
  key: keyof V & string;
  label: string;
  type: 'checkbox' | 'select' | 'text' | 'number' | 'length' | 'percent';
  /** The options of a select field. */
  options?: readonly SelectOption[];
  /** The number of visible lines of a list. */
  lines?: number;
  min?: number;
  max?: number;
  integer?: boolean;
  /** Whether the row is shown. `values` lacks the fields that differ between the objects. */
  when?(values: Partial<V>): boolean;
}

interface Row {
  el: HTMLElement;
  refresh(): void;
}

/**
 * The controls of a dialog that edits several objects. Fields with different values are shown as mixed, and
 * only changed fields are applied to all objects.
 */
export class SharedFields<V extends object> {
  /** The values that all objects share, plus those entered in the dialog. */
  values: Partial<V>;
  private readonly before: Partial<V>;
  private readonly first: V;
  private readonly changed: () => void;
  private readonly rows: Row[] = [];
  private readonly fields = new Map<string, SharedField<V>>();

  constructor(objects: readonly V[], changed: () => void) {
    const [first, ...others] = objects;
    const isShared = ([key, value]: [string, unknown]) =>
      others.every(other => deepEqual(other[key as keyof V], value));
    this.before = Object.fromEntries(Object.entries(first).filter(isShared)) as Partial<V>;
    this.values = this.before;
    this.first = first;
    this.changed = changed;
  }

  /** Returns the fields of an answer that differ from the shared values. */
  changes(answer: Partial<V>): Partial<V> {
    const differs = ([key, value]: [string, unknown]) =>
      value !== undefined && !deepEqual(value, this.before[key as keyof V]);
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

  /** Returns the fields for the dialog's answer. Fields with mixed values may stay undefined. */
  answerFields(): AnswerField[] {
    return [...this.fields.values()].map(({ key, label, type, options, min, max }) => {
      const field: AnswerField = { key, label, type, options, min, max };
      const value = this.before[key];
      if (value !== undefined) return { ...field, value };
      return { ...field, accepts: given => given === undefined || acceptsValue(field, given) };
    });
  }

  private control(
    { key, label, type, options = [], lines, min, max, integer }: SharedField<V>,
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
      kind: type,
      ariaLabel: label,
      unit: 'pt',
      width: 76,
      digits: 9,
      min,
      max,
      integer,
      onCommit: enter,
      // With mixed values, the arrow keys start from the first object's value.
      onStep: by => enter(clamp(Number(this.first[key]) + by, min ?? -Infinity, max ?? Infinity)),
    });
    // Number fields stop key events; pass Enter on, so that it confirms the dialog.
    field.input.addEventListener('keydown', event => {
      if (event.key === 'Enter') field.el.dispatchEvent(new KeyboardEvent('keydown', event));
    });
    return { el: field.el, show: value => field.set((value as number | undefined) ?? 'mixed') };
  }
}
