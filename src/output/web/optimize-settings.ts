/*
 * Defines the export settings of slices, their defaults, and the lists of formats, methods and
 * presets. settingsFor merges the defaults, a slice's own settings and unsaved changes, and passes
 * the result through soundSettings, so callers get values within the supported ranges. The
 * dialog's last choices are a separate preference that is declared when this module loads.
 */
import { enforceChoices, makeBooleans, numberWithin, overlay } from '../../base/setting-values';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { ReductionMethod } from './choose-palette';
import type { SliceRow } from './slices/slice-table';

export type SliceFormat = 'png24' | 'png8' | 'jpeg' | 'gif' | 'svg';

export interface OptimizeSettings {
  format: SliceFormat;
  /** The palette size of PNG-8 and GIF files, and how their colors are chosen. */
  colors: number;
  method: ReductionMethod;
  /** In percent. */
  dither: number;
  /** Whether transparent pixels stay transparent. */
  transparency: boolean;
  /** The background color of translucent pixels. */
  matte: string | null;
  interlace: boolean;
  /** JPEG quality from 1 to 100. */
  quality: number;
  /** The number of decimal places of coordinates. */
  svgDigits: number;
  /**
   * Also decides the object ids in the file: minimal ones if set, otherwise names.
   */
  svgMinify: boolean;
  /** Whether SVG files have no fixed size. */
  svgResponsive: boolean;
}

/**
 * Supplies the replacements for invalid values in soundSettings, so these values must pass the
 * checks there. Frozen because the object is shared.
 */
export const DEFAULT_SETTINGS: Readonly<OptimizeSettings> = Object.freeze({
  format: 'png24',
  colors: 128,
  method: 'adaptive',
  dither: 100,
  transparency: true,
  matte: '#ffffff',
  interlace: false,
  quality: 80,
  svgDigits: 2,
  svgMinify: true,
  svgResponsive: false,
});

interface SaveForWebChoices {
  /** Defaults for slices without their own settings. */
  settings: Partial<OptimizeSettings>;
  /** The image size in percent. */
  percent: number;
  antialias: 'art' | 'none';
  /** Which slices are exported. */
  export: 'all' | 'selected' | 'user';
  dest: 'device' | 'cirrane';
}

/**
 * Adds the key to the preference types only. The value itself is registered by declarePreferences
 * below, under the same name.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    saveForWeb: SaveForWebChoices;
  }
}

const DEFAULT_CHOICES: SaveForWebChoices = {
  settings: {},
  percent: 100,
  antialias: 'art',
  export: 'all',
  dest: 'device',
};

declarePreferences({ saveForWeb: DEFAULT_CHOICES });

/**
 * Lays the stored choices over the defaults. The nested `settings` aren't checked here;
 * settingsFor does that for the defaults it is given.
 */
export function lastChoices(prefs: Preferences): SaveForWebChoices {
  return overlay(DEFAULT_CHOICES, prefs.get('saveForWeb'));
}

/**
 * Also the list of formats that soundSettings accepts, so a format missing here can't be kept in a
 * slice's settings. The first entry is the fallback of formatInfo.
 */
export const FORMATS: readonly { value: SliceFormat; label: string; extension: string }[] = [
  { value: 'png24', label: 'PNG-24', extension: 'png' },
  { value: 'png8', label: 'PNG-8', extension: 'png' },
  { value: 'jpeg', label: 'JPEG', extension: 'jpg' },
  { value: 'gif', label: 'GIF', extension: 'gif' },
  { value: 'svg', label: 'SVG', extension: 'svg' },
];

export const formatInfo = (format: SliceFormat) =>
  FORMATS.find(({ value }) => value === format) ?? FORMATS[0];

/**
 * Also the list of methods that soundSettings accepts.
 */
export const METHODS: readonly { value: ReductionMethod; label: string }[] = [
  { value: 'adaptive', label: 'Adaptive' },
  { value: 'perceptual', label: 'Perceptual' },
  { value: 'web', label: 'Web-safe' },
  { value: 'grayscale', label: 'Grayscale' },
  { value: 'bw', label: 'Black and White' },
];

/** Presets only change the settings they contain. */
export const PRESETS: readonly { label: string; settings: Partial<OptimizeSettings> }[] = [
  { label: 'PNG, full color', settings: { format: 'png24', transparency: true } },
  { label: 'PNG, 128 colors, dithered', settings: { format: 'png8', colors: 128, dither: 100 } },
  { label: 'PNG, 64 colors, dithered', settings: { format: 'png8', colors: 64, dither: 100 } },
  { label: 'GIF, 128 colors, dithered', settings: { format: 'gif', colors: 128, dither: 100 } },
  { label: 'GIF, 64 colors, no dither', settings: { format: 'gif', colors: 64, dither: 0 } },
  { label: 'GIF, 32 colors, no dither', settings: { format: 'gif', colors: 32, dither: 0 } },
  { label: 'GIF, web-safe colors', settings: { format: 'gif', colors: 216, method: 'web', dither: 0 } },
  { label: 'JPEG, high quality', settings: { format: 'jpeg', quality: 80 } },
  { label: 'JPEG, medium quality', settings: { format: 'jpeg', quality: 60 } },
  { label: 'JPEG, low quality', settings: { format: 'jpeg', quality: 30 } },
  { label: 'SVG', settings: { format: 'svg' } },
];

/** Returns the settings of a slice on top of the defaults. */
export function settingsFor(
  { slice }: Pick<SliceRow, 'slice'>,
  defaults: Partial<OptimizeSettings> = {},
  changes: Partial<OptimizeSettings> = {},
): OptimizeSettings {
  // Later sources win: with 64 colors in the defaults, 32 in the slice and 16 in the changes, the
  // result is 16. Spreading into a new object leaves the slice's stored settings untouched.
  return soundSettings({ ...defaults, ...slice?.export, ...changes });
}

/** Validates settings, which can come from files or earlier versions of the program. */
function soundSettings(given: object): OptimizeSettings {
  const settings = overlay<OptimizeSettings>(DEFAULT_SETTINGS, given);
  enforceChoices(
    settings,
    { format: FORMATS.map(({ value }) => value), method: METHODS.map(({ value }) => value) },
    DEFAULT_SETTINGS,
  );
  makeBooleans(settings, ['transparency', 'interlace', 'svgMinify', 'svgResponsive']);
  const within = (key: 'colors' | 'dither' | 'quality' | 'svgDigits', min: number, max: number) => {
    // Rounding comes last and can't leave the range, since the limits are whole numbers: 255.6
    // becomes 256.
    settings[key] = Math.round(numberWithin(settings[key], min, max, DEFAULT_SETTINGS[key]));
  };
  // Pixels are stored as one-byte indices, which can address at most 256 entries.
  within('colors', 2, 256);
  within('dither', 0, 100);
  within('quality', 1, 100);
  within('svgDigits', 0, 4);
  // Null is valid and means no matte. Other values need exactly six hex digits, so even '#abc' is
  // replaced by the default.
  if (settings.matte !== null && !/^#[0-9a-f]{6}$/i.test(String(settings.matte)))
    settings.matte = DEFAULT_SETTINGS.matte;
  return settings;
}
