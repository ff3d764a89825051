import { UserError } from '../../base/user-error';
import type { PreferenceValues } from '../../core/document/preferences';
import { isRecord } from '../../files/format/check-values';
import type { App } from '../../shell/app/app';

/**
 * Maps each preset kind to its values. Features add their kind by declaration merging and call
 * `registerPresetKind` in the same module.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface PresetValues {}

export type PresetKindId = keyof PresetValues;

/** Presets by name. */
export type Presets<V> = Record<string, V>;

/** A preset to edit. `names` are already in use. */
export interface PresetToEdit<V> {
  name: string;
  values: V;
  title: string;
  names: readonly string[];
}

export interface PresetKind<V> {
  /** The title of the preset manager and the name of exported files. */
  title: string;
  /** The singular name of the kind, such as "Print Preset". */
  noun: string;
  /** The preference that stores the user's presets. */
  key: keyof PreferenceValues;
  /** In display order. */
  builtins: Presets<V>;
  /** Completes and validates values. Applied whenever presets are read, stored, compared or exported. */
  normalize(values: object): V;
  summary(values: V): SummaryRow[];
  /**
   * Opens a dialog to edit a preset. Returns undefined if the user cancels. Without this, presets can only be
   * imported.
   */
  edit?(app: App, preset: PresetToEdit<V>): Promise<{ name: string; values: V } | undefined>;
}

export type SummaryRow = readonly [label: string, text: string];

export interface PresetEntry<V> {
  name: string;
  values: V;
  builtin: boolean;
}

type HasPreferences = Pick<App, 'prefs'>;

const kinds = new Map<string, PresetKind<never>>();

/**
 * Registers a preset kind. Called by the module that defines the kind's values, so that importing it is
 * enough. A later registration replaces an earlier one.
 */
export function registerPresetKind<K extends PresetKindId>(id: K, kind: PresetKind<PresetValues[K]>): void {
  kinds.set(id, kind as PresetKind<never>);
}

export function presetKind<K extends PresetKindId>(id: K): PresetKind<PresetValues[K]> {
  const kind = kinds.get(id);
  if (!kind) throw new Error(`Unknown preset kind ${id}`);
  return kind as unknown as PresetKind<PresetValues[K]>;
}

/** Returns the user's presets as stored, without validation. */
export function userPresets(app: HasPreferences, id: PresetKindId): Presets<object> {
  const stored: unknown = app.prefs.get(presetKind(id).key);
  return isRecord(stored) ? (stored as Presets<object>) : {};
}

/**
 * Returns the built-in presets followed by the user's, sorted by name. User presets named like a built-in one
 * are skipped.
 */
export function listPresets<K extends PresetKindId>(
  app: HasPreferences,
  id: K,
): PresetEntry<PresetValues[K]>[] {
  return presetEntries(id, userPresets(app, id));
}

/** Like `listPresets`, for presets that aren't stored. */
export function presetEntries<K extends PresetKindId>(
  id: K,
  own: Presets<object>,
): PresetEntry<PresetValues[K]>[] {
  const { builtins, normalize } = presetKind(id);
  const entries = (presets: Presets<object>, builtin: boolean) =>
    Object.entries(presets)
      .filter(([, values]) => isRecord(values))
      .map(([name, values]) => ({ name, values: normalize(values), builtin }));
  return [
    ...entries(builtins, true),
    ...entries(own, false)
      .filter(({ name }) => !Object.hasOwn(builtins, name))
      .sort((a, b) => a.name.localeCompare(b.name)),
  ];
}

export function findPreset<K extends PresetKindId>(
  app: HasPreferences,
  id: K,
  name: string,
): PresetEntry<PresetValues[K]> | undefined {
  return listPresets(app, id).find(entry => entry.name === name);
}

/** Stores a preset and replaces any with the same name. Throws for names of built-in presets. */
export function storePreset(app: HasPreferences, id: PresetKindId, name: string, values: object): void {
  const { key, builtins, normalize } = presetKind(id);
  if (Object.hasOwn(builtins, name)) throw new UserError(`"${name}" is a built-in preset.`);
  app.prefs.set(key, { ...userPresets(app, id), [name]: normalize(values) } as never);
}

/** Returns `base`, with a number appended if it is taken or `numbered` is set. */
export function uniquePresetName(names: Iterable<string>, base: string, numbered = false): string {
  const taken = new Set(names);
  if (!numbered && !taken.has(base)) return base;
  let count = numbered ? 1 : 2;
  while (taken.has(`${base} ${count}`)) count++;
  return `${base} ${count}`;
}

const FORMAT = 'tessary-presets';
const LONGEST_NAME = 100;

export interface PresetFile {
  format: typeof FORMAT;
  kind: string;
  version: 1;
  presets: Presets<object>;
}

/** Returns the contents of a preset file. */
export function presetFile(id: PresetKindId, presets: Presets<object>): PresetFile {
  const { normalize } = presetKind(id);
  return { format: FORMAT, kind: id, version: 1, presets: mapPresets(presets, normalize) };
}

/** Returns the presets of a parsed file. Throws for another kind of file and skips invalid entries. */
export function readPresetFile<K extends PresetKindId>(id: K, file: unknown): Presets<PresetValues[K]> {
  const { noun, normalize } = presetKind(id);
  const { format, kind, presets } = isRecord(file) ? file : {};
  if (format !== FORMAT || kind !== id || !isRecord(presets))
    throw new UserError(`This file does not hold ${noun.toLowerCase()}s.`);
  const entries = Object.entries(presets)
    .map(([name, values]) => [name.trim().slice(0, LONGEST_NAME), values] as const)
    .filter(([name, values]) => name && isRecord(values));
  return mapPresets(Object.fromEntries(entries) as Presets<object>, normalize);
}

export function mapPresets<V>(presets: Presets<object>, change: (values: object) => V): Presets<V> {
  // Unlike assignments, `fromEntries` is safe for names such as `__proto__`.
  return Object.fromEntries(Object.entries(presets).map(([name, values]) => [name, change(values)]));
}
