/*
 * Holds the built-in trace presets and converts between stored preferences, presets and complete
 * trace options. Presets may leave options out, so normalizeTraceOptions completes them before
 * they are compared or handed on as settings. Lookups go through the built-in presets before the
 * user's, so a built-in one wins when both fit. What comes from the preferences is checked or
 * given a fallback on reading.
 */
import { deepEqual } from '../../base/equal';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import { normalizeTraceOptions, type TraceOptions } from '../../engines/tracing/trace-options';
import type { TraceRecord } from './trace-object';

export interface TracePreset {
  id: string;
  label: string;
  /**
   * Options left out here are filled in by normalizeTraceOptions when the preset is used.
   */
  options: Partial<TraceOptions>;
  /** Only for built-in presets that have their own button. */
  icon?: string;
}

/** The settings for the next trace. */
export type TraceSettings = Pick<TraceRecord, 'preset' | 'options'>;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    tracePresets: TracePreset[];
    traceSettings: TraceSettings | null;
    traceAdvancedOpen: boolean;
  }
}
declarePreferences({ tracePresets: [], traceSettings: null, traceAdvancedOpen: false });

/**
 * Shorthand with the numbers in the order colors, paths, corners, noise: color('limited', 3, 65,
 * 70, 24) asks for 3 colors, paths 65, corners 70 and noise 24.
 */
const color = (
  palette: TraceOptions['palette'],
  colors: number,
  paths: number,
  corners: number,
  noise: number,
) => ({ mode: 'color', palette, colors, paths, corners, noise }) as const;
/**
 * Shorthand that also sets ignoreWhite. A preset that needs more spreads the result and adds its
 * own keys after it, so those win.
 */
const bw = (threshold: number, paths: number, corners: number, noise: number) =>
  ({ mode: 'bw', threshold, paths, corners, noise, ignoreWhite: true }) as const;

export const DEFAULT_TRACE_PRESET = 'auto-color';

/** Built-in presets. Missing options have their default values. */
export const TRACE_PRESETS: readonly TracePreset[] = [
  { id: 'auto-color', label: 'Auto Color', icon: 'trace-auto', options: color('auto', 12, 70, 70, 16) },
  {
    id: 'photo-high',
    label: 'High-Detail Photo',
    icon: 'trace-photo-high',
    options: { ...color('fullTone', 26, 88, 80, 4), method: 'overlapping', detail: 3 },
  },
  {
    id: 'photo-low',
    label: 'Low-Detail Photo',
    icon: 'trace-photo-low',
    options: { ...color('fullTone', 10, 55, 60, 36), method: 'overlapping', detail: 2 },
  },
  { id: 'colors-3', label: '3 Colors', options: color('limited', 3, 65, 70, 24) },
  { id: 'colors-6', label: '6 Colors', options: color('limited', 6, 70, 70, 20) },
  { id: 'colors-16', label: '16 Colors', options: color('limited', 16, 76, 75, 12) },
  {
    id: 'grays',
    label: 'Shades of Gray',
    icon: 'trace-grays',
    options: { mode: 'gray', grays: 8, paths: 74, corners: 70, noise: 12 },
  },
  { id: 'bw', label: 'Black and White', icon: 'trace-bw', options: bw(128, 80, 75, 18) },
  { id: 'sketch', label: 'Sketch', options: { ...bw(150, 86, 55, 6), detail: 3 } },
  { id: 'silhouette', label: 'Silhouette', options: bw(228, 60, 40, 80) },
  {
    id: 'line-art',
    label: 'Line Art',
    icon: 'trace-line-art',
    options: { ...bw(128, 72, 60, 10), fills: false, strokes: true, strokeWidth: 12 },
  },
  {
    id: 'technical',
    label: 'Technical',
    options: {
      ...bw(128, 90, 92, 10),
      fills: true,
      strokes: true,
      strokeWidth: 4,
      snapLines: true,
      detail: 3,
    },
  },
];

export function findTracePreset(
  id: string | null,
  userPresets: readonly TracePreset[] = [],
): TracePreset | null {
  return [...TRACE_PRESETS, ...userPresets].find(preset => preset.id === id) ?? null;
}

/** Returns the first preset with exactly these options. */
export function matchTracePreset(
  options: Partial<TraceOptions>,
  userPresets: readonly TracePreset[] = [],
): TracePreset | null {
  // Both sides are completed before comparing, so a left-out option equals its written-out
  // default. With a default of 12 colors, {} and { colors: 12 } fit the same preset.
  const wanted = normalizeTraceOptions(options);
  const isSame = (preset: TracePreset) => deepEqual(normalizeTraceOptions(preset.options), wanted);
  return [...TRACE_PRESETS, ...userPresets].find(isSame) ?? null;
}

/** Returns the settings that a preset stands for, or null if it doesn't exist. */
export function presetSettings(prefs: Preferences, id: string): TraceSettings | null {
  const preset = findTracePreset(id, userTracePresets(prefs));
  return preset && { preset: id, options: normalizeTraceOptions(preset.options) };
}

/**
 * Drops stored entries without an id, label or options, and gives an empty list when the stored
 * value isn't an array, so callers can count on these fields.
 */
export function userTracePresets(prefs: Preferences): TracePreset[] {
  const stored: unknown = prefs.get('tracePresets');
  if (!Array.isArray(stored)) return [];
  return stored.filter(preset => preset?.id && preset.label && preset.options);
}

export function savedTraceSettings(prefs: Preferences): TraceSettings {
  // Without saved options, the fallback names the default preset but takes the options from
  // normalizeTraceOptions() and not from the preset's entry, so a change to either concerns both.
  const { preset = null, options } = prefs.get('traceSettings') ?? {};
  return options
    ? { preset, options: normalizeTraceOptions(options) }
    : { preset: DEFAULT_TRACE_PRESET, options: normalizeTraceOptions() };
}

export function saveTraceSettings(prefs: Preferences, { preset, options }: TraceSettings): void {
  prefs.set('traceSettings', { preset, options: normalizeTraceOptions(options) });
}
