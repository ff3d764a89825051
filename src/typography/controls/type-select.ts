import type { Mixed } from '../../core/document/paint-types';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { optionElements, type SelectOption } from '../../shell/ui/small-controls';
import './type-controls.css';
import './type-icons';

export interface TypeSelect {
  el: HTMLElement;
  setOptions(options: readonly SelectOption[]): void;
  /** Shows "Mixed" for `MIXED` or no value. It can't be selected by the user. */
  set(value: string | number | Mixed | null | undefined): void;
}

/** Builds a drop-down list with an icon for a type attribute. */
export function typeSelectRow(
  iconName: string,
  label: string,
  options: readonly SelectOption[],
  onChange: (value: string) => unknown,
): TypeSelect {
  const select: HTMLSelectElement = buildElement('select.select', {
    'aria-label': label,
    onchange: () => select.value && onChange(select.value),
  });
  const setOptions = (entries: readonly SelectOption[]): void => {
    const mixed = buildElement('option', { value: '', hidden: true, disabled: true }, 'Mixed');
    select.replaceChildren(mixed, ...optionElements(entries));
  };
  setOptions(options);
  return {
    el: buildElement(
      'div.type-field',
      buildElement('span.type-field-icon', { 'data-tip': label }, icon(iconName, 16)),
      select,
    ),
    setOptions,
    set(value) {
      select.value = value === MIXED || value == null ? '' : String(value);
    },
  };
}
