/*
 * Defines the built-in flattener presets and registers them as a preset kind, so that the shared
 * preset code can list, summarize, normalize and edit them. The registration runs when the module
 * is imported, and the lookups below rely on it. Users' own presets are kept in the
 * `flattenerPresets` preference.
 */
import { loadOnce } from '../../base/load-once';
import { onOff } from '../../base/setting-values';
import type { App } from '../../shell/app/app';
import type { SelectOption } from '../../shell/ui/small-controls';
import {
  findPreset,
  listPresets,
  type Presets,
  registerPresetKind,
  type SummaryRow,
} from '../presets/preset-registry';
import { DEFAULT_FLATTENER_PRESET, type FlattenerPreset, normalizeFlattenerPreset } from './flattener-preset';

/**
 * The dialog's code is loaded when a preset is first edited, not at startup.
 */
const dialog = loadOnce(() => import('./flattener-preset-dialog'));

/**
 * Merged into the registry's own interface, which ties the kind `flattener` to its value type.
 */
declare module '../presets/preset-registry' {
  interface PresetValues {
    flattener: FlattenerPreset;
  }
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    flattenerPresets?: Presets<FlattenerPreset>;
  }
}

/**
 * Starts from the defaults but leaves strokes alone. 'Medium Resolution' thus has balance 75, 300
 * ppi for both resolutions, clipping and anti-aliasing on, and both outline conversions off.
 */
const preset = (changes: Partial<FlattenerPreset>): FlattenerPreset => ({
  ...DEFAULT_FLATTENER_PRESET,
  strokesToOutlines: false,
  ...changes,
});

export const FLATTENER_PRESETS: Presets<FlattenerPreset> = {
  'High Resolution': preset({ balance: 100, lineArtPpi: 1200, gradientPpi: 300, antialias: false }),
  'Medium Resolution': preset({ gradientPpi: 300 }),
  'Low Resolution': preset({ lineArtPpi: 150 }),
  'Mostly Raster': preset({ balance: 10, textToOutlines: true, strokesToOutlines: true, clipComplex: false }),
};

/** The default preset. */
export const USUAL_FLATTENER = 'Medium Resolution';

function flattenerPresetSummary(values: FlattenerPreset): SummaryRow[] {
  return [
    ['Raster/Vector balance', String(values.balance)],
    ['Line art and text resolution', `${values.lineArtPpi} ppi`],
    ['Gradient and mesh resolution', `${values.gradientPpi} ppi`],
    ['Convert all text to outlines', onOff(values.textToOutlines)],
    ['Convert all strokes to outlines', onOff(values.strokesToOutlines)],
    ['Clip complex regions', onOff(values.clipComplex)],
    ['Anti-alias rasters', onOff(values.antialias)],
  ];
}

registerPresetKind('flattener', {
  title: 'Transparency Flattener Presets',
  noun: 'Flattener Preset',
  key: 'flattenerPresets',
  builtins: FLATTENER_PRESETS,
  normalize: normalizeFlattenerPreset,
  summary: flattenerPresetSummary,
  edit: async (app, edited) => (await dialog()).flattenerPresetDialog(app, edited),
});

/** Returns the values of the preset with this name, or the default ones if it was deleted. */
export function flattenerPreset(app: Pick<App, 'prefs'>, name: string): FlattenerPreset {
  // The fallback is `DEFAULT_FLATTENER_PRESET`, which differs from 'Medium Resolution': gradients
  // get 150 ppi instead of 300, and strokes are converted to outlines.
  return findPreset(app, 'flattener', name)?.values ?? normalizeFlattenerPreset();
}

/** Returns all presets as the options of a menu. */
export function flattenerChoices(app: Pick<App, 'prefs'>): SelectOption[] {
  return listPresets(app, 'flattener').map(({ name }) => ({ value: name, label: name }));
}
