import { UserError } from '../../base/user-error';
import { freeName } from '../../core/document/definitions';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import {
  NEW_GRID,
  PERSPECTIVE_TYPE_LABELS,
  type PerspectiveSettings,
  type PerspectiveType,
  PLANE_COLORS,
} from './perspective-grid';

/** Named grid settings. */
export interface PerspectivePreset {
  name: string;
  settings: Partial<PerspectiveSettings>;
  /** Built-in presets can't be changed or deleted. */
  builtin?: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The presets saved by the user. */
    perspectivePresets: PerspectivePreset[];
  }
}
declarePreferences({ perspectivePresets: [] });

function builtin(name: string, type: PerspectiveType, view: Partial<PerspectiveSettings>): PerspectivePreset {
  const settings = { ...NEW_GRID, every: NEW_GRID.cell, colors: PLANE_COLORS, type, ...view };
  return { name, builtin: true, settings };
}

const BUILTIN_PRESETS: readonly PerspectivePreset[] = [
  builtin('One Point, Eye Level', 'one', { distance: 480, horizonHeight: 250 }),
  builtin('One Point, Deep Room', 'one', { distance: 260, horizonHeight: 220 }),
  builtin('Two Point, Eye Level', 'two', { angle: 45, distance: 480, horizonHeight: 250 }),
  builtin('Two Point, Low Horizon', 'two', { angle: 40, distance: 520, horizonHeight: 90 }),
  builtin('Two Point, Wide View', 'two', { angle: 30, distance: 300, horizonHeight: 250 }),
  builtin("Three Point, Bird's Eye", 'three', {
    angle: 45,
    distance: 480,
    horizonHeight: 420,
    third: { x: 0, y: 900 },
  }),
  builtin("Three Point, Worm's Eye", 'three', {
    angle: 45,
    distance: 480,
    horizonHeight: 40,
    third: { x: 0, y: -1500 },
  }),
];

/** Returns the built-in presets, followed by the user's own. */
export function allPerspectivePresets(prefs: Preferences): PerspectivePreset[] {
  return [...BUILTIN_PRESETS, ...ownPresets(prefs)];
}

export function builtinPresetOfType(type: PerspectiveType): PerspectivePreset {
  return BUILTIN_PRESETS.find(({ settings }) => settings.type === type)!;
}

/** Returns an unused name for a new preset. */
export function suggestedPresetName(prefs: Preferences, type: PerspectiveType): string {
  return uniquePerspectivePresetName(prefs, `${PERSPECTIVE_TYPE_LABELS[type]} Preset`);
}

function uniquePerspectivePresetName(prefs: Preferences, base: string): string {
  return freeName(base, allPerspectivePresets(prefs));
}

/**
 * Saves settings as a preset and returns its name. Replaces the user's preset with the same name; throws for
 * names of built-in ones.
 */
export function savePerspectivePreset(
  prefs: Preferences,
  wanted: string,
  settings: Partial<PerspectiveSettings>,
): string {
  const name = wanted.trim();
  if (!name) throw new UserError('Enter a name for the preset.');
  if (BUILTIN_PRESETS.some(preset => preset.name === name))
    throw new UserError(`"${name}" is a built-in preset. Choose another name.`);
  const others = ownPresets(prefs).filter(preset => preset.name !== name);
  prefs.set('perspectivePresets', [...others, { name, settings: structuredClone(settings) }]);
  return name;
}

export function deletePerspectivePreset(prefs: Preferences, name: string): void {
  prefs.set(
    'perspectivePresets',
    ownPresets(prefs).filter(preset => preset.name !== name),
  );
}

function ownPresets(prefs: Preferences): PerspectivePreset[] {
  const stored: unknown = prefs.get('perspectivePresets');
  if (!Array.isArray(stored)) return [];
  return (stored as (Partial<PerspectivePreset> | null)[]).flatMap(preset =>
    typeof preset?.name === 'string' && preset.settings && typeof preset.settings === 'object'
      ? { name: preset.name, settings: preset.settings }
      : [],
  );
}
