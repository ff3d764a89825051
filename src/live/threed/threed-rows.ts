import { holdStep } from '../../editing/operations/held-step';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { type SegmentedOption, segmentedControl } from '../../shell/ui/segmented-control';
import { isSliderKey } from '../../shell/ui/slider-keys';
import { propertyRow, type SelectOption, selectField } from '../../shell/ui/small-controls';
import type { ThreeDEffect, ThreeDFields } from './threed-effect';

/**
 * Applies changed settings. `live` is true while a control is dragged, or a key: all changes with the same
 * key become one undo step.
 */
export type ApplyThreeD = (change: Partial<ThreeDFields>, live?: boolean | string) => void;

type FieldsOf<Value> = {
  [K in keyof ThreeDFields]: ThreeDFields[K] extends Value ? K : never;
}[keyof ThreeDFields];

export interface SliderOptions {
  min: number;
  max: number;
  step?: number;
  /** The type of the value. Percentages are stored as fractions. */
  kind: 'length' | 'angle' | 'percent' | 'number';
  /** Other settings that change together with this one. */
  along?: Partial<ThreeDFields>;
}

/** Creates the controls of a panel page. Each control shows and changes one setting. */
export class SettingRows {
  private readonly apply: ApplyThreeD;
  private readonly shown: ((effect: ThreeDEffect, unit: string) => void)[] = [];

  constructor(apply: ApplyThreeD) {
    this.apply = apply;
  }

  /** Updates all controls to show an effect. */
  refresh(effect: ThreeDEffect, unit: string): void {
    for (const show of this.shown) show(effect, unit);
  }

  /** Calls a function whenever the settings are refreshed. */
  follow(show: (effect: ThreeDEffect) => void): void {
    this.shown.push(show);
  }

  /** Shows an element only for effects that pass a test. */
  onlyIf(element: HTMLElement, test: (effect: ThreeDEffect) => boolean): HTMLElement {
    this.follow(effect => {
      element.hidden = !test(effect);
    });
    return element;
  }

  sliderRow(label: string, field: FieldsOf<number>, options: SliderOptions): HTMLElement {
    const { min, max, step = 1, kind, along } = options;
    const scale = kind === 'percent' ? 100 : 1;
    const take = (value: number, live: boolean) => this.apply({ ...along, [field]: value / scale }, live);
    const range: HTMLInputElement = buildElement('input', {
      type: 'range',
      min,
      max,
      step,
      'aria-label': label,
      onpointerdown: () => holdStep(),
      onkeydown: event => isSliderKey(event) && event.stopPropagation(),
      oninput: () => take(range.valueAsNumber, true),
    });
    const number = numberField({
      kind,
      min,
      max,
      step,
      ariaLabel: `${label} value`,
      width: kind === 'length' ? '6.8em' : '5.6em',
      digits: kind === 'length' ? undefined : 1,
      onCommit: (value, { live }) => take(value, live),
    });
    this.shown.push((effect, unit) => {
      const value = effect[field] * scale;
      range.value = String(value);
      if (kind === 'length') number.setUnit(unit);
      if (document.activeElement !== number.input || range.matches(':active')) number.set(value);
    });
    return propertyRow(label, buildElement('div.threed-slider', range, number.el));
  }

  checkRow(label: string, field: FieldsOf<boolean>): HTMLElement {
    return this.checkbox(
      label,
      effect => !!effect[field],
      checked => ({ [field]: checked }),
    );
  }

  checkbox(
    label: string,
    isChecked: (effect: ThreeDEffect) => boolean,
    changeOf: (checked: boolean) => Partial<ThreeDFields>,
  ): HTMLElement {
    const box: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      onchange: () => this.apply(changeOf(box.checked)),
    });
    this.follow(effect => {
      box.checked = isChecked(effect);
    });
    return buildElement('label.check-row', box, label);
  }

  choiceRow(
    label: string,
    field: FieldsOf<string>,
    options: readonly SegmentedOption<string>[],
  ): HTMLElement {
    const control = segmentedControl<string>(label, options, null, value => this.apply({ [field]: value }));
    this.follow(effect => control.set(effect[field]));
    return propertyRow(label, control.el);
  }

  /** Creates a list of presets. An empty value means that no preset matches. */
  selectRow(
    label: string,
    options: readonly SelectOption[],
    shownValue: (effect: ThreeDEffect) => string,
    changeOf: (value: string) => Partial<ThreeDFields> | null,
  ): HTMLElement {
    const control = selectField(label, options, null, value => {
      const change = changeOf(value);
      if (change) this.apply(change);
    });
    this.follow(effect => control.set(shownValue(effect)));
    return propertyRow(label, control.el);
  }

  color(label: string, field: 'color' | 'lightColor', usual: string): HTMLElement {
    let picks = 0;
    const input: HTMLInputElement = buildElement('input.threed-color', {
      type: 'color',
      value: usual,
      'aria-label': label,
      oninput: () => this.apply({ [field]: input.value }, `${field} ${picks}`),
      // Fires when the browser's color picker closes.
      onchange: () => picks++,
    });
    this.follow(effect => {
      if (document.activeElement !== input) input.value = effect[field] || usual;
    });
    return propertyRow(label, input);
  }
}
