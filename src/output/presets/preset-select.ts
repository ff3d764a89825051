/*
 * Builds a preset menu whose two directions are kept apart. A choice by the user passes the
 * preset's values to `onPick`, and `sync` finds the entry that fits values the caller already has.
 * The menu doesn't watch those values, so the caller must call `sync` after changing them.
 */
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { optionElements } from '../../shell/ui/small-controls';
import { listPresets, type PresetKindId, type PresetValues, presetKind } from './preset-registry';

export interface PresetSelect {
  el: HTMLSelectElement;
  /** Selects the first preset with these values, or "Custom". Updates the list of presets first. */
  sync(values: object): void;
}

/** A preset menu that always shows which preset matches the current values. */
export function presetSelect<K extends PresetKindId>(
  app: Pick<App, 'prefs'>,
  kind: K,
  {
    values,
    onPick,
    label = 'Preset',
  }: { values: object; onPick(values: PresetValues[K]): void; label?: string },
): PresetSelect {
  const { normalize } = presetKind(kind);
  const el: HTMLSelectElement = buildElement('select.select', {
    'aria-label': label,
    onchange: () => {
      // Looks the preset up again at the time of the choice, so one deleted since the last `sync`
      // is ignored.
      const preset = listPresets(app, kind).find(({ name }) => name === el.value);
      if (preset) onPick(preset.values);
    },
  });
  const sync = (current: object): void => {
    const presets = listPresets(app, kind);
    // Listed values are already normalized, so the current ones must be too, or a missing default
    // would prevent a match. Comparing text also makes the order of keys matter.
    const wanted = JSON.stringify(normalize(current));
    const match = presets.find(preset => JSON.stringify(preset.values) === wanted);
    el.replaceChildren(
      ...optionElements([
        ...presets.map(({ name }) => ({ value: name, label: name })),
        { value: '', label: 'Custom' },
      ]),
    );
    el.value = match?.name ?? '';
  };
  sync(values);
  return { el, sync };
}
