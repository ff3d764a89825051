import { buildElement } from './build-element';
import { icon } from './icons';
import './segmented-control.css';

export interface SegmentedOption<Value> {
  value: Value;
  label: string;
  /** The name of an icon, shown with `text` if there is one. Without both, the label is shown. */
  icon?: string;
  text?: string;
}

export interface SegmentedControl<Value> {
  el: HTMLElement;
  /** Selects the option with this value, or none. */
  set(value: Value | null | undefined): void;
}

/**
 * Creates a group of buttons, one of which is selected. A click only calls `onChange`: the owner selects the
 * option with `set` once the change has been made.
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
      // Without a selected option, Tab focuses the first one.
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
        onChange(options[to].value);
        buttons[to].focus();
      },
    },
    buttons,
  );
  set(value);
  return { el, set };
}

const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };
