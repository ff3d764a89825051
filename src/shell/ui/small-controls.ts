import { randomToken } from '../../base/random';
import { buildElement, type ElementChild } from './build-element';
import { icon } from './icons';
import './small-controls.css';

export interface IconButtonOptions {
  /** The shortcut to show in the tooltip. */
  shortcut?: string;
  /** Makes the button a toggle button with this state. */
  pressed?: boolean;
  className?: string;
  size?: number;
  disabled?: boolean;
}

/** Creates a button with only an icon. The label is the accessible name and the tooltip. */
export function iconButton(
  iconName: string,
  label: string,
  onClick: ((event: MouseEvent) => unknown) | null,
  { shortcut = '', pressed, className = '', size = 16, disabled = false }: IconButtonOptions = {},
): HTMLButtonElement {
  return buildElement(
    'button',
    {
      type: 'button',
      class: className ? `icon-btn ${className}` : 'icon-btn',
      'aria-label': label,
      'aria-pressed': pressed === undefined ? null : String(pressed),
      'data-tip': shortcut ? `${label} (${shortcut})` : label,
      disabled,
      onclick: onClick,
    },
    icon(iconName, size),
  );
}

export function smallButton(label: string, onclick: () => unknown): HTMLButtonElement {
  return buildElement('button.btn.small', { type: 'button', onclick }, label);
}

export interface SelectOption {
  value: string | number;
  label: string;
  /** The heading for adjacent options of the same group. */
  group?: string;
}

/** Converts labels by value to options of a select element. */
export function choices(labels: Readonly<Record<string, string>>): SelectOption[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }));
}

export interface SelectField {
  el: HTMLSelectElement;
  /** Selects the option with this value. Null selects none. */
  set(value: string | number | null | undefined): void;
}

/** Creates a select element. The label is only for screen readers: add a visible one if needed. */
export function selectField(
  label: string,
  options: readonly SelectOption[],
  value?: string | number | null,
  onChange?: ((value: string) => unknown) | null,
): SelectField {
  const el: HTMLSelectElement = buildElement(
    'select.select',
    { id: `sel-${randomToken()}`, 'aria-label': label, onchange: () => onChange?.(el.value) },
    optionElements(options),
  );
  const chosen = options.findIndex(option => String(option.value) === String(value));
  if (chosen > 0) el.selectedIndex = chosen;
  return {
    el,
    set: next => {
      el.value = String(next ?? '');
    },
  };
}

/** Creates the elements for options and their groups. */
export function optionElements(options: readonly SelectOption[]): HTMLElement[] {
  const elements: (HTMLOptionElement | HTMLOptGroupElement)[] = [];
  for (const { value, label, group } of options) {
    const option = buildElement('option', { value: String(value) }, label);
    const last = elements.at(-1);
    if (!group) elements.push(option);
    else if (last instanceof HTMLOptGroupElement && last.label === group) last.append(option);
    else elements.push(buildElement('optgroup', { label: group }, option));
  }
  return elements;
}

/** Creates the placeholder text of an empty panel or list. */
export function emptyNote(message: string): HTMLParagraphElement {
  return buildElement('p.panel-empty', message);
}

/** Creates a panel section with a heading. */
export function panelSection(title: string, ...children: ElementChild[]): HTMLElement {
  return buildElement('section.panel-section', buildElement('h3.section-title', title), children);
}

/** Creates a row with a label and a control. */
export function propertyRow(label: string, control: ElementChild): HTMLElement {
  return buildElement('div.prop-row', buildElement('span.prop-label', label), control);
}
