import { buildElement } from './build-element';
import { icon } from './icons';
import './segmented-control.css';

export interface SegmentedOption<Value> {
  value: Value;
  label: string;
  /** An icon's name, beside which `text` is shown where there is some; without either the label is. */
  icon?: string;
  text?: string;
}

export interface SegmentedControl<Value> {
  el: HTMLElement;
  /** Marks the option of a value; any other value marks none. */
  set(value: Value | null | undefined): void;
}

/**
 * One choice out of a few, all in view. The mark doesn't move by itself: the owner sets it once the change has
 * taken effect.
 */
export function segmentedControl<Value extends string | number | boolean>(
  label: string,
  options: readonly SegmentedOption<Value>[],
  value: Value | null | undefined,
  onChange: (value: Value) => unknown,
): SegmentedControl<Value> {
  const buttons = options.map(option =>
    buildElement(
      'button',
      {
        type: 'button',
        role: 'radio',
        'aria-label': option.label,
        'data-tip': option.label,
        onclick: () => onChange(option.value),
      },
      option.icon && icon(option.icon, option.text ? 14 : 16),
      option.text ?? (!option.icon && option.label),
    ),
  );

  const set = (next: Value | null | undefined): void => {
    const chosen = options.findIndex(option => option.value === next);
    buttons.forEach((button, i) => {
      button.setAttribute('aria-checked', String(i === chosen));
      // Without a choice the first option lets the keyboard in.
      button.tabIndex = i === Math.max(0, chosen) ? 0 : -1;
    });
  };

  const el = buildElement(
    'div.segmented',
    {
      role: 'radiogroup',
      'aria-label': label,
      onkeydown: event => {
        const step = STEPS[event.key];
        const from = buttons.indexOf(event.target as HTMLButtonElement);
        if (!step || from < 0) return;
        event.preventDefault();
        event.stopPropagation();
        const to = (from + step + buttons.length) % buttons.length;
        onChange(options[to]!.value);
        buttons[to]!.focus();
      },
    },
    buttons,
  );
  set(value);
  return { el, set };
}

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };
