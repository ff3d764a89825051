/*
 * Builds the small controls for trace settings: a slider paired with a number field, a checkbox
 * and a read-only number. Each returns its element together with the means to update it from
 * outside. The slider keeps the value last reported, so dragging only changes what is shown and a
 * new value is passed on once, whether it came from the slider or from the field.
 */
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { numberField } from '../../shell/ui/number-field';
import { isSliderKey } from '../../shell/ui/slider-keys';
import { propertyRow } from '../../shell/ui/small-controls';

export interface TraceSlider {
  el: HTMLElement;
  set(value: number): void;
  setLabel(text: string): void;
  setRange(min: number, max: number): void;
}

/**
 * Creates a slider with a number field. Only reports values when the slider is released, because tracing is
 * slow.
 */
export function traceSlider(options: {
  label: string;
  min: number;
  max: number;
  suffix?: string;
  onCommit(value: number): void;
}): TraceSlider {
  const { suffix = '', onCommit } = options;
  let { min, max } = options;
  // NaN equals nothing, so the first commit is reported unless set() has given a value before.
  let committed = Number.NaN;
  const show = (value: number) => {
    slider.valueAsNumber = value;
    slider.ariaValueText = `${value}${suffix}`;
    field.set(value);
  };
  // Rounds before it limits: with a range from 0 to 100, 120.4 becomes 120 and then 100. The
  // result is shown even if it is the value already reported, so that an entry out of range is
  // corrected in the field.
  const commit = (value: number) => {
    const whole = Math.min(max, Math.max(min, Math.round(value)));
    show(whole);
    if (whole === committed) return;
    committed = whole;
    onCommit(whole);
  };
  const slider: HTMLInputElement = buildElement('input', {
    type: 'range',
    min,
    max,
    step: 1,
    // Keys that move the slider stay here and don't reach handlers further up, which could take
    // them for something else.
    onkeydown: event => isSliderKey(event) && event.stopPropagation(),
    // Fires all the time while dragging, so it only updates the field and the spoken value; the
    // change event on release does the reporting.
    oninput: () => show(slider.valueAsNumber),
    onchange: () => commit(slider.valueAsNumber),
  });
  const field = numberField({ kind: 'number', width: 44, ariaLabel: options.label, onCommit: commit });
  const el = propertyRow(
    options.label,
    buildElement('div.trace-slider', slider, field.el, buildElement('span.trace-suffix', suffix)),
  );
  // Relies on propertyRow giving its label the class prop-label; without it, setLabel below would
  // throw.
  const caption = el.querySelector('.prop-label')!;
  const setLabel = (text: string) => {
    caption.textContent = text;
    slider.ariaLabel = `${text} slider`;
    field.input.ariaLabel = text;
  };
  setLabel(options.label);
  return {
    el,
    setLabel,
    // Counts as already reported, so a value set from outside doesn't call onCommit, and neither
    // does committing the same value again.
    set(value) {
      committed = value;
      show(value);
    },
    // Neither reports a value nor updates the number field. The new limits apply from the next
    // commit, so a caller whose value may now lie outside should set it as well.
    setRange(least, most) {
      [min, max] = [least, most];
      slider.min = String(min);
      slider.max = String(max);
    },
  };
}

export function traceCheckbox(
  label: string,
  onChange: (checked: boolean) => void,
): { el: HTMLElement; input: HTMLInputElement } {
  const input: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => onChange(input.checked),
  });
  // With the input inside its label, a click on the text toggles it too.
  return { el: buildElement('label.check-row', input, label), input };
}

/** Creates a read-only number with an icon. */
export function traceStat(
  iconName: string,
  label: string,
): { el: HTMLElement; set(value: number | null): void } {
  const text = buildElement('span');
  const el = buildElement(
    'span.trace-stat',
    { role: 'group', 'aria-label': label, 'data-tip': label },
    icon(iconName, 14),
    text,
  );
  return {
    el,
    // A dash stands for a number that isn't known, which keeps it apart from 0. Others are grouped
    // by the user's locale, such as 12,345 in English.
    set(value) {
      text.textContent = value === null ? '–' : value.toLocaleString();
    },
  };
}
