import { randomToken } from '../../base/random';
import { buildElement, type ElementChild } from './build-element';
import { icon } from './icons';
import './small-controls.css';

export interface IconButtonOptions {
  /** Added to the tooltip as it stands. */
  shortcut?: string;
  /** Makes the button a toggle. */
  pressed?: boolean;
  className?: string;
  size?: number;
  disabled?: boolean;
}

/** A button that shows only an icon; the label is its name and its tooltip. */
export function iconButton(
  iconName: string,
  label: string,
  onClick?: ((event: MouseEvent) => unknown) | null,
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
  /** The heading under which it stands, together with its neighbours of the same group. */
  group?: string;
}

/** What a drop-down list offers, from labels by their values. */
export function choices(labels: Readonly<Record<string, string>>): SelectOption[] {
  return Object.entries(labels).map(([value, label]) => ({ value, label }));
}

export interface SelectField {
  el: HTMLSelectElement;
  /** Shows the entry of a value; null shows none. */
  set(value: string | number | null | undefined): void;
}

/** A drop-down list whose label is only spoken; a caption is the caller's. */
export function selectField(
  label: string,
  options: readonly SelectOption[],
  value?: string | number | null,
  onChange?: ((value: string) => unknown) | null,
  { id = `sel-${randomToken()}` }: { id?: string } = {},
): SelectField {
  const el: HTMLSelectElement = buildElement(
    'select.select',
    { id, 'aria-label': label, onchange: () => onChange?.(el.value) },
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

/** The entries of a drop-down list, under the headings of their groups. */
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

/** What a panel shows in place of content that isn't there. */
export function emptyNote(message: string): HTMLParagraphElement {
  return buildElement('p.panel-empty', message);
}

/** A part of a panel under its own heading. */
export function panelSection(title: string, ...children: ElementChild[]): HTMLElement {
  return buildElement('section.panel-section', buildElement('h3.section-title', title), children);
}

/** A caption with its control. */
export function propertyRow(label: string, control: ElementChild): HTMLElement {
  return buildElement('div.prop-row', buildElement('span.prop-label', label), control);
}
