import type { Preferences, PreferenceValues } from '../../core/document/preferences';
import { buildElement } from '../ui/build-element';

/** The names of all boolean preferences. */
export type SwitchPreference = {
  [K in keyof PreferenceValues]-?: PreferenceValues[K] extends boolean ? K : never;
}[keyof PreferenceValues];

/** Creates a checkbox for a preference. Call `refresh` when the preference may have changed elsewhere. */
export function preferenceCheck(
  prefs: Preferences,
  key: SwitchPreference,
  label: string,
): { el: HTMLElement; refresh(): void } {
  const input: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => prefs.set(key, input.checked),
  });
  const refresh = (): void => {
    input.checked = prefs.get(key);
  };
  refresh();
  return { el: buildElement('label.check-row', input, label), refresh };
}
