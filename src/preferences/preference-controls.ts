/*
 * Turns the description of a preference field into a control with an element, a focus target and a
 * getter. The caller passes the stored value in and later calls `get` to read what to store;
 * nothing here writes to the preferences. Plain fields go through the general form controls, while
 * colors and themes have controls of their own. The theme control is the exception to waiting, as
 * it changes the page at once as a preview.
 */
import { randomToken } from '../base/random';
import type { App } from '../shell/app/app';
import { applyTheme, THEMES, themeBrightness } from '../shell/app/themes';
import { buildElement } from '../shell/ui/build-element';
import type { FormField } from '../shell/ui/dialog-types';
import { fieldControl } from '../shell/ui/form-fields';
import { setTabStop, stepFocus } from '../shell/ui/tab-stop';
import type { KeyedPreference, PreferenceField, PreferenceOption } from './preference-sections';

/** A control of the Preferences dialog. */
export interface PreferenceControl {
  field: PreferenceField;
  el: HTMLElement;
  /** Gets the focus if the value is invalid. */
  input?: HTMLElement;
  /** Returns the value to store. Undefined for headings and buttons. */
  get?(): unknown;
}

/**
 * Marks the last entry of a color list. It never leaves the control, because `get` replaces it
 * with the color that was picked.
 */
const CUSTOM = 'custom';
const FIRST_CUSTOM_COLOR = '#3fd6ff';

/** Creates the control of a field. Lengths are displayed in `unit`. */
export function preferenceControl(
  app: App,
  field: PreferenceField,
  value: unknown,
  unit: string,
): PreferenceControl {
  // Types without a case of their own, such as checkboxes, selects and numbers, fall through to
  // the general form control.
  switch (field.type) {
    case 'heading':
      return { field, el: buildElement('h4.preference-heading', field.label) };
    case 'button': {
      const button = buildElement(
        'button.btn.small',
        { type: 'button', onclick: () => field.run(app) },
        field.label,
      );
      return { field, el: buildElement('div', button) };
    }
    case 'brightness':
      return brightness(field, value);
    case 'color-select':
      return colorChoice(field, field.options, value);
    case 'custom': {
      // The feature that supplies the field builds its element and reads its value; the element
      // itself also takes the focus.
      const built = field.build(value);
      return { field, el: built.el, input: built.el, get: () => built.value() };
    }
    default:
      return formControl(field, value, unit);
  }
}

/**
 * What remains after the types with their own case, so a new type in `KeyedPreference` ends up
 * here unless it is excluded.
 */
type PlainField = Exclude<KeyedPreference, { type: 'color-select' | 'brightness' | 'custom' }>;

function formControl(field: PlainField, value: unknown, unit: string): PreferenceControl {
  // An inverted checkbox shows the opposite of what is stored: if `autoAddDelete` is true,
  // "Disable Auto Add/Delete" is unchecked. The value is flipped here and flipped back in `get`.
  const invert = field.type === 'checkbox' && field.invert;
  const { el, input, get } = fieldControl({ ...(field as FormField), value: invert ? !value : value }, unit);
  return {
    field,
    el,
    input,
    get: () => {
      const entered = get();
      if (field.type === 'checkbox') return invert ? !entered : entered;
      // A select returns text, so '6' has to become 6 again for anchor sizes. The first option
      // decides for the whole list, so a list must not mix numbers and text.
      if (field.type === 'select')
        return typeof field.options[0]?.value === 'number' ? Number(entered) : entered;
      return entered;
    },
  };
}

/**
 * The label refers to `id`, so one of the elements in `content` must have it for a click on the
 * label to work.
 */
function row(field: KeyedPreference, id: string, ...content: HTMLElement[]): HTMLElement {
  return buildElement(
    'div.form-row',
    buildElement('label.form-label', { for: id }, field.label),
    buildElement('div.form-control', content),
  );
}

/** A list of preset colors with a custom option. */
function colorChoice(
  field: KeyedPreference,
  options: readonly PreferenceOption[],
  value: unknown,
): PreferenceControl {
  // Random, so that labels of several color fields in one dialog don't point to the same list.
  const id = `preference-${randomToken()}`;
  // Without a match the value is taken as a custom color, and the list shows "Custom...".
  const preset = options.find(option => option.value === value);
  // The color input exists even while a preset is chosen, but hidden. A preset without a color,
  // such as the default of the grid, makes it start with the first custom color.
  const color = buildElement('input', {
    type: 'color',
    'aria-label': `Custom ${field.label.toLowerCase()}`,
    value: (preset ? preset.color : String(value ?? '')) || FIRST_CUSTOM_COLOR,
    hidden: !!preset,
  });
  const select: HTMLSelectElement = buildElement(
    'select',
    {
      id,
      value: preset ? String(preset.value) : CUSTOM,
      // The hidden input follows the preset, so going from Red to "Custom..." starts at '#ff4f4f'.
      // Option values must be strings here, since the list's value is one and the comparison is
      // strict.
      onchange: () => {
        const chosen = options.find(option => option.value === select.value);
        color.hidden = !!chosen;
        if (chosen) color.value = chosen.color ?? FIRST_CUSTOM_COLOR;
      },
    },
    [...options, { value: CUSTOM, label: 'Custom...' }].map(option =>
      buildElement('option', { value: String(option.value) }, option.label),
    ),
  );
  // A preset gives its name or other option value, a custom choice the color itself.
  const get = () => (select.value === CUSTOM ? color.value : select.value);
  return { field, el: row(field, id, select, color), input: select, get };
}

/** A list of themes as swatches. The page previews the chosen theme. */
function brightness(field: KeyedPreference, value: unknown): PreferenceControl {
  // A stored theme that isn't in the list falls back to the system setting.
  let chosen = THEMES.some(theme => theme.value === value) ? String(value) : 'system';
  const choose = (next: string): void => {
    chosen = next;
    // Must come before `show`, which asks for the brightness now in effect when the system setting
    // is chosen.
    applyTheme(next);
    show();
  };
  const swatches = THEMES.map(theme =>
    buildElement(
      'button.brightness-swatch',
      {
        type: 'button',
        role: 'radio',
        'aria-label': theme.label,
        'data-tip': theme.label,
        'data-brightness': theme.value,
        onclick: () => choose(theme.value),
      },
      buildElement('span'),
    ),
  );
  const system: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    // Unchecking picks the brightness that is visible at that moment, so the page doesn't change
    // its look.
    onchange: () => choose(system.checked ? 'system' : themeBrightness()),
  });
  const show = (): void => {
    // With the system setting, the swatch of the resulting brightness is marked although no theme
    // was picked by hand.
    const shown = chosen === 'system' ? themeBrightness() : chosen;
    for (const swatch of swatches) swatch.ariaChecked = String(swatch.dataset.brightness === shown);
    // One swatch is the tab stop and the arrow keys move between them. If none is marked, the
    // first one takes over, so the group can still be reached with the keyboard.
    setTabStop(swatches, swatches.find(swatch => swatch.ariaChecked === 'true') ?? swatches[0]);
    system.checked = chosen === 'system';
  };
  show();
  const group = buildElement(
    'div.brightness-swatches',
    {
      role: 'radiogroup',
      'aria-label': field.label,
      onkeydown: event => stepFocus(event, swatches, { ArrowLeft: -1, ArrowRight: 1 }),
    },
    swatches,
  );
  const el = buildElement(
    'div.form-row',
    buildElement('span.form-label', field.label),
    buildElement('div.form-control', group),
    buildElement('label.brightness-system', system, 'Use System Setting'),
  );
  return { field, el, input: swatches[0], get: () => chosen };
}
