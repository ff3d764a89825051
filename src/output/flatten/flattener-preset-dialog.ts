/*
 * Asks for a preset's name and values in one dialog. The name field and the flattener controls are
 * built from the given preset, and both are read together when the entries are collected. The
 * promise gives undefined if there is no result.
 */
import type { App } from '../../shell/app/app';
import { askEntries, EntryError, formKit } from '../../shell/ui/form-kit';
import { PresetNameField } from '../presets/name-preset';
import type { PresetToEdit } from '../presets/preset-registry';
import { flattenerControls } from './flattener-controls';
import type { FlattenerPreset } from './flattener-preset';

/** Opens a dialog for the name and values of a flattener preset. */
export function flattenerPresetDialog(
  app: App,
  preset: PresetToEdit<FlattenerPreset>,
): Promise<{ name: string; values: FlattenerPreset } | undefined> {
  const field = new PresetNameField(preset);
  const controls = flattenerControls(preset.values);
  return askEntries(app, {
    title: preset.title,
    className: 'fx-dialog',
    fields: field.fields(controls.read()),
    body: [formKit.row('Name', field.input), controls.el],
    initialFocus: field.input,
    read() {
      const { name, problem } = field;
      // Thrown before the values are read, so a preset with an unusable name isn't returned.
      if (problem) throw new EntryError(problem, field.input);
      return { name, values: controls.read() };
    },
  });
}
