import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';

/** Whether an attribute is compared, and its tolerance. */
export interface WandTolerance {
  on: boolean;
  tol: number;
}

/**
 * The options of the Magic Wand. Colors are compared by channel from 0 to 255, weights in points, opacity in
 * percent.
 */
export interface MagicWandOptions {
  fill: WandTolerance;
  stroke: WandTolerance;
  strokeWeight: WandTolerance;
  opacity: WandTolerance;
  blendMode: { on: boolean };
  /** If off, only objects on the same layer match. */
  allLayers: { on: boolean };
}

type StoredOptions = { [K in keyof MagicWandOptions]?: Partial<MagicWandOptions[K]> };

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    magicWand: StoredOptions;
  }
}
declarePreferences({ magicWand: {} });

export const MAGIC_WAND_DEFAULTS: Readonly<MagicWandOptions> = Object.freeze({
  fill: { on: true, tol: 32 },
  stroke: { on: false, tol: 32 },
  strokeWeight: { on: false, tol: 5 },
  opacity: { on: false, tol: 5 },
  blendMode: { on: false },
  allLayers: { on: true },
});

const MEMBERS = Object.keys(MAGIC_WAND_DEFAULTS) as (keyof MagicWandOptions)[];

export function magicWandOptions(prefs: Preferences): MagicWandOptions {
  const stored = prefs.get('magicWand');
  const merged = MEMBERS.map(member => [member, { ...MAGIC_WAND_DEFAULTS[member], ...stored[member] }]);
  return Object.fromEntries(merged);
}

export function setMagicWandOption<K extends keyof MagicWandOptions>(
  { prefs }: App,
  member: K,
  patch: Partial<MagicWandOptions[K]>,
): void {
  const options = magicWandOptions(prefs);
  prefs.set('magicWand', { ...options, [member]: { ...options[member], ...patch } });
}

/** The attributes with a tolerance. */
export const WAND_TOLERANCES = [
  { member: 'fill', label: 'Fill Color', max: 255, step: 1 },
  { member: 'stroke', label: 'Stroke Color', max: 255, step: 1 },
  { member: 'strokeWeight', label: 'Stroke Weight', max: 100, step: 0.5 },
  { member: 'opacity', label: 'Opacity', max: 100, step: 1 },
] as const;

export type ToleranceMember = (typeof WAND_TOLERANCES)[number]['member'];

/** Returns the displayed unit of a tolerance. Colors have none. */
export function toleranceUnit(member: ToleranceMember, documentUnit: string | undefined): string {
  if (member === 'opacity') return '%';
  if (member !== 'strokeWeight') return '';
  return documentUnit === 'px' ? 'px' : 'pt';
}
