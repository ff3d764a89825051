import { UserError } from '../../base/user-error';
import type { PreferenceValues } from '../../core/document/preferences';
import { isRecord } from '../../files/format/check-values';
import type { App } from '../../shell/app/app';

/** The values of each kind of preset. A feature adds its kind here and calls `registerPresetKind` beside it. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface PresetValues {}

export type PresetKindId = keyof PresetValues;

/** Presets by their names. */
export type Presets<V> = Record<string, V>;

/** What a kind's dialog is asked to edit; `names` are taken. */
export interface PresetToEdit<V> {
  name: string;
  values: V;
  title: string;
  names: readonly string[];
}

export interface PresetKind<V> {
  /** Heads the manager and names the file of an export. */
  title: string;
  /** One preset, as "Print Preset". */
  noun: string;
  /** Where the user's presets are stored. */
  key: keyof PreferenceValues;
  /** In the order in which they are listed. */
  builtins: Presets<V>;
  /** Makes complete and valid values of anything; whatever is read, stored, compared or exported passes through it. */
  normalize(values: object): V;
  summary(values: V): SummaryRow[];
  /** Asks for other values; nothing when the user cancels. Without it presets can only come from files. */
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
 * Makes a kind known. It is called by the module that holds the kind's values, so that whoever works with them has
 * loaded it; the later of two registrations counts.
 */
export function registerPresetKind<K extends PresetKindId>(id: K, kind: PresetKind<PresetValues[K]>): void {
  kinds.set(id, kind as PresetKind<never>);
}

export function presetKind<K extends PresetKindId>(id: K): PresetKind<PresetValues[K]> {
  const kind = kinds.get(id);
  if (!kind) throw new Error(`Unknown preset kind ${id}`);
  return kind as unknown as PresetKind<PresetValues[K]>;
}

/** What is stored for the user, as it stands there. */
export function userPresets(app: HasPreferences, id: PresetKindId): Presets<object> {
  const stored: unknown = app.prefs.get(presetKind(id).key);
  return isRecord(stored) ? (stored as Presets<object>) : {};
}

/** The built-in presets and then the user's by name. A user's preset that is named like a built-in one doesn't count. */
export function listPresets<K extends PresetKindId>(
  app: HasPreferences,
  id: K,
): PresetEntry<PresetValues[K]>[] {
  return presetEntries(id, userPresets(app, id));
}

/** As `listPresets`, for presets that aren't stored. */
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

/** Keeps values under a name for the user, in place of what had it; the names of built-in presets are refused. */
export function storePreset(app: HasPreferences, id: PresetKindId, name: string, values: object): void {
  const { key, builtins, normalize } = presetKind(id);
  if (Object.hasOwn(builtins, name)) throw new UserError(`"${name}" is a built-in preset.`);
  app.prefs.set(key, { ...userPresets(app, id), [name]: normalize(values) } as never);
}

/** The base itself, or with the first free number behind it; `numbered` bases always get one. */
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

/** The content of a file that carries presets to others. */
export function presetFile(id: PresetKindId, presets: Presets<object>): PresetFile {
  const { normalize } = presetKind(id);
  return { format: FORMAT, kind: id, version: 1, presets: mapPresets(presets, normalize) };
}

/** The presets of a parsed file. One of another kind is refused; damaged entries are left out. */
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
  // Entries keep any name an own member, also that of a prototype.
  return Object.fromEntries(Object.entries(presets).map(([name, values]) => [name, change(values)]));
}
