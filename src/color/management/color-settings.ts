import { deepEqual } from '../../base/equal';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import { RGB_SPACES } from '../../engines/color/icc/color-spaces';
import { PRESS_MODELS } from '../../engines/color/icc/press-models';
import type { RenderingIntent } from '../../engines/color/icc/profile-model';
import { isProfileOfKind } from '../../engines/color/profiles/known-profiles';

export type ProfilePolicy = 'off' | 'preserve' | 'convert' | 'preserveNumbers';

/** Color settings for documents that don't define their own. */
export interface ColorSettings {
  /** Always derived from the other values. */
  preset: string;
  /** Profile ids. */
  rgb: string;
  cmyk: string;
  /** How documents and pasted artwork with another profile are handled. */
  policyRgb: Exclude<ProfilePolicy, 'preserveNumbers'>;
  policyCmyk: ProfilePolicy;
  /** Whether to ask before a policy is applied. */
  askOpen: boolean;
  askPaste: boolean;
  askMissing: boolean;
  intent: RenderingIntent;
  /** Black point compensation. */
  bpc: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** Read through `colorSettingsOf`. */
    colorSettings: ColorSettings | null;
  }
}
declarePreferences({ colorSettings: null });

export const DEFAULT_COLOR_SETTINGS: Readonly<ColorSettings> = Object.freeze({
  preset: 'general',
  rgb: 'srgb',
  cmyk: 'coatedWeb',
  policyRgb: 'preserve',
  policyCmyk: 'preserveNumbers',
  askOpen: false,
  askPaste: false,
  askMissing: false,
  intent: 'relative',
  bpc: true,
});

/** In menu order. */
export const INTENT_LABELS: Readonly<Record<RenderingIntent, string>> = {
  perceptual: 'Perceptual',
  saturation: 'Saturation',
  relative: 'Relative Colorimetric',
  absolute: 'Absolute Colorimetric',
};

export const PROFILE_POLICIES: Readonly<Record<ProfilePolicy, string>> = {
  off: 'Off',
  preserve: 'Preserve Embedded Profiles',
  convert: 'Convert to Working Space',
  preserveNumbers: 'Preserve Numbers (Ignore Linked Profiles)',
};

/** In menu order. */
export const RGB_POLICIES: readonly ColorSettings['policyRgb'][] = ['off', 'preserve', 'convert'];
export const CMYK_POLICIES: readonly ProfilePolicy[] = ['off', 'preserveNumbers', 'preserve', 'convert'];

export interface ColorSettingsPreset {
  label: string;
  /** The values that differ from the defaults. */
  values: Partial<ColorSettings>;
}

const ASK = { askOpen: true, askPaste: true, askMissing: true };

/** In menu order. Settings that match no preset are `custom`. */
export const COLOR_SETTINGS_PRESETS: Readonly<Record<string, ColorSettingsPreset>> = {
  general: { label: 'General Purpose (print and screen)', values: {} },
  prepress: {
    label: 'Commercial Prepress',
    values: { cmyk: 'coatedSheet', policyCmyk: 'preserve', ...ASK },
  },
  uncoated: { label: 'Uncoated Print', values: { cmyk: 'uncoated' } },
  news: { label: 'Newspaper', values: { cmyk: 'newsprint', policyCmyk: 'preserve', ...ASK } },
  screen: {
    label: 'Screen and Web',
    values: { policyRgb: 'convert', policyCmyk: 'preserve', intent: 'perceptual' },
  },
  wide: { label: 'Wide Gamut Displays', values: { rgb: 'p3', intent: 'perceptual' } },
  unmanaged: {
    label: 'Monitor Color (unmanaged)',
    values: { rgb: 'monitor', cmyk: 'basic', policyRgb: 'off', policyCmyk: 'off', bpc: false },
  },
};

/** Returns the complete settings of a preset, or null for `custom` and unknown ids. */
export function colorSettingsForPreset(id: string): ColorSettings | null {
  if (!Object.hasOwn(COLOR_SETTINGS_PRESETS, id)) return null;
  return { ...DEFAULT_COLOR_SETTINGS, ...COLOR_SETTINGS_PRESETS[id].values, preset: id };
}

/** Returns the id of the matching preset, or `custom`. */
function matchColorSettingsPreset(settings: ColorSettings): string {
  const same = (id: string) => deepEqual(colorSettingsForPreset(id), { ...settings, preset: id });
  return Object.keys(COLOR_SETTINGS_PRESETS).find(same) ?? 'custom';
}

/** Completes and validates settings that were stored or read from a file. */
export function normalizeColorSettings(input: unknown): ColorSettings {
  const given = { ...DEFAULT_COLOR_SETTINGS, ...withoutGaps(input) } as Record<keyof ColorSettings, unknown>;
  const choice = <K extends keyof ColorSettings>(key: K, choices: readonly unknown[]) =>
    (choices.includes(given[key]) ? given[key] : DEFAULT_COLOR_SETTINGS[key]) as ColorSettings[K];
  const profile = (key: 'rgb' | 'cmyk', builtIn: object, kind: 'RGB' | 'CMYK') =>
    isProfileOfKind(given[key], kind) ? (given[key] as string) : choice(key, Object.keys(builtIn));
  const settings: ColorSettings = {
    preset: 'custom',
    rgb: profile('rgb', RGB_SPACES, 'RGB'),
    cmyk: profile('cmyk', PRESS_MODELS, 'CMYK'),
    policyRgb: choice('policyRgb', RGB_POLICIES),
    policyCmyk: choice('policyCmyk', CMYK_POLICIES),
    askOpen: !!given.askOpen,
    askPaste: !!given.askPaste,
    askMissing: !!given.askMissing,
    intent: choice('intent', Object.keys(INTENT_LABELS)),
    bpc: !!given.bpc,
  };
  settings.preset = matchColorSettingsPreset(settings);
  return settings;
}

function withoutGaps(input: unknown): object {
  if (!input || typeof input !== 'object') return {};
  return Object.fromEntries(Object.entries(input).filter(([, value]) => value !== undefined));
}

/** Returns the current settings. Don't keep the result, since they can change at any time. */
export function colorSettingsOf({ prefs }: { prefs: Preferences }): ColorSettings {
  return normalizeColorSettings(prefs.get('colorSettings'));
}

const FORMAT = 'tessary-color-settings';

export const COLOR_SETTINGS_FILE = 'Color Settings.json';

export function writeColorSettings(settings: ColorSettings): Blob {
  const file = { format: FORMAT, version: 1, settings: normalizeColorSettings(settings) };
  return new Blob([JSON.stringify(file, null, 2)], { type: 'application/json' });
}

/** Parses a settings file. Returns null for any other file. */
export function readColorSettings(text: string): ColorSettings | null {
  try {
    const file = JSON.parse(text);
    return file?.format === FORMAT ? normalizeColorSettings(file.settings) : null;
  } catch {
    return null;
  }
}
