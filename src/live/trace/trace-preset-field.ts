/*
 * Builds the preset list of the panel and keeps it in step with the saved presets. Choosing an
 * entry looks up its settings and passes them to the caller. In the other direction, the caller
 * has to call `show` after each change, as the list doesn't watch the preferences.
 */
import type { Preferences } from '../../core/document/preferences';
import { optionElements, type SelectOption, selectField } from '../../shell/ui/small-controls';
import {
  findTracePreset,
  presetSettings,
  TRACE_PRESETS,
  type TracePreset,
  type TraceSettings,
  userTracePresets,
} from './trace-presets';

export interface TracePresetField {
  el: HTMLSelectElement;
  /** Shows a preset and returns it. Shows "Custom" and returns null if there is none with this id. */
  show(id: string | null): TracePreset | null;
}

/** Creates a list of the built-in and the saved presets. */
export function tracePresetField(
  prefs: Preferences,
  label: string,
  onChoose: (settings: TraceSettings) => void,
): TracePresetField {
  const { el, set } = selectField(label, [], '', id => {
    const settings = presetSettings(prefs, id);
    if (settings) onChoose(settings);
  });
  // The options in the list, as JSON. Elements are replaced only if this differs, so an unchanged
  // list is left alone.
  let shown = '';
  return {
    el,
    show(id) {
      const preset = findTracePreset(id, userTracePresets(prefs));
      const options = presetSelectOptions(prefs, !preset);
      const signature = JSON.stringify(options);
      if (signature !== shown) el.replaceChildren(...optionElements(options));
      shown = signature;
      // Comes after the replacement, because a select can only take a value that it has an option
      // for.
      set(preset?.id ?? '');
      return preset;
    },
  };
}

function presetSelectOptions(prefs: Preferences, isCustom: boolean): SelectOption[] {
  const options = (presets: readonly TracePreset[], group: string) =>
    presets.map(({ id, label }) => ({ value: id, label, group }));
  // "Custom" is listed only while no preset matches, so it can't be picked over a preset.
  return [
    ...(isCustom ? [{ value: '', label: 'Custom' }] : []),
    ...options(TRACE_PRESETS, 'Built-in'),
    ...options(userTracePresets(prefs), 'Saved'),
  ];
}
