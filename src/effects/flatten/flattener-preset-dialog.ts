/*
 * Builds a form with a name field above the flattener controls and returns the entered name with
 * the preset's values. Both are read together, and only a name without a problem lets the values
 * through.
 */
import { presetNameProblem } from '../../color/presets/name-preset';
import type { PresetToEdit } from '../../color/presets/preset-registry';
import { askEntries, EntryError, formKit } from '../../output/export/form-kit';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { flattenerControls } from './flattener-controls';
import type { FlattenerPreset } from './flattener-preset';

/** Asks for the name and the values of a flattener preset. */
export function flattenerPresetDialog(
  app: App,
  { name, values, title, names }: PresetToEdit<FlattenerPreset>,
): Promise<{ name: string; values: FlattenerPreset } | undefined> {
  const field = buildElement('input', {
    type: 'text',
    value: name,
    spellcheck: 'false',
    autocomplete: 'off',
  });
  const controls = flattenerControls(values);
  return askEntries(app, {
    title,
    className: 'fx-dialog',
    body: [formKit.row('Name', field), controls.el],
    initialFocus: field,
    // The name is trimmed before the check, so " Print " is compared with the existing names as
    // "Print". Throwing `EntryError` ties the message to the name field.
    read() {
      const name = field.value.trim();
      const problem = presetNameProblem(name, names);
      if (problem) throw new EntryError(problem, field);
      return { name, values: controls.read() };
    },
  });
}
