import { Emitter } from '../../../base/emitter';
import { once } from '../../../base/once';
import { writeGrayProfile, writePressProfile, writeRgbProfile } from '../icc/built-in-profiles';
import { GRAY_PROFILES, RGB_SPACES } from '../icc/color-spaces';
import { type IccProfile, IccProfileError } from '../icc/icc-profile';
import { LAB_PROFILE_MODEL } from '../icc/plain-models';
import { PRESS_MODELS } from '../icc/press-models';
import { pressProfileModel } from '../icc/press-profile-model';
import { buildProfileModel, type ProfileModel } from '../icc/profile-model';
import { readIccProfile } from '../icc/read-profile';
import { knownProfileKinds, type ProfileKind } from './known-profiles';

export type ProfileSource = 'builtin' | 'user' | 'embedded';

/** A registered profile. Its bytes and conversions are created on demand. */
export interface ProfileEntry {
  /** The key of a built-in space, or `icc:` and the fingerprint of the file. */
  id: string;
  name: string;
  kind: ProfileKind;
  source: ProfileSource;
  /** The ICC signature. */
  deviceClass: string;
  bytes(): Uint8Array<ArrayBuffer> | null;
  /** Throws if the profile doesn't support conversions. */
  model(): ProfileModel;
  /** The key of a press model. */
  press?: string;
  /** Only defined for loaded profiles. */
  version?: string;
  parsed?: IccProfile;
}

export interface ProfileEvents {
  /** Emitted when a profile is added, removed or becomes the user's own. */
  change: string;
  /** Emitted when the user's stored profiles have been read. */
  loaded: undefined;
}

export const profileEvents = new Emitter<ProfileEvents>();

/** In order of registration. */
const profileRegistry = new Map<string, ProfileEntry>();

const KINDS: Readonly<Record<string, ProfileKind>> = { GRAY: 'Gray' };

registerBuiltinProfiles();

function registerBuiltinProfiles(): void {
  const add = (entry: Omit<ProfileEntry, 'source'>) =>
    profileRegistry.set(entry.id, {
      ...entry,
      source: 'builtin',
      bytes: once(entry.bytes),
      model: once(entry.model),
    });
  const addWritten = (
    id: string,
    name: string,
    entry: { kind: string; deviceClass: string },
    write: () => Bytes,
  ) =>
    add({
      id,
      name,
      ...entry,
      bytes: write,
      model: () => ({ ...buildProfileModel(readIccProfile(profileBytes(id)!), `builtin:${id}`), name }),
    });
  for (const [id, { label, primaries, white, curve }] of Object.entries(RGB_SPACES))
    addWritten(id, label, { kind: 'RGB', deviceClass: 'mntr' }, () =>
      writeRgbProfile(label, primaries, white, curve),
    );
  for (const [id, { label, deviceClass }] of Object.entries(GRAY_PROFILES))
    addWritten(id, label, { kind: 'Gray', deviceClass }, () => writeGrayProfile(id));
  for (const [id, { label: name }] of Object.entries(PRESS_MODELS))
    add({
      id,
      name,
      kind: 'CMYK',
      deviceClass: 'prtr',
      press: id,
      bytes: () => writePressProfile(id),
      model: () => pressProfileModel(id),
    });
  const { name } = LAB_PROFILE_MODEL;
  add({
    id: 'lab',
    name,
    kind: 'Lab',
    deviceClass: 'spac',
    bytes: () => null,
    model: () => LAB_PROFILE_MODEL,
  });
}

type Bytes = Uint8Array<ArrayBuffer>;

/** Returns a hash of 16 hexadecimal digits that identifies a profile by its content. */
export function profileFingerprint(bytes: Uint8Array): string {
  let h1 = 2166136261;
  let h2 = 16777619;
  for (const byte of bytes) {
    h1 = Math.imul(h1 ^ byte, 16777619);
    h2 = Math.imul(h2 + byte, 2246822519) ^ (h2 >>> 13);
  }
  return [h1, h2].map(hash => (hash >>> 0).toString(16).padStart(8, '0')).join('');
}

/**
 * Registers a profile, or returns the existing entry with the same content. An embedded profile becomes the
 * user's own if the user loads it. Throws an `IccProfileError` if it can't be used.
 */
export function registerProfile(
  data: Uint8Array | ArrayBuffer,
  { source = 'user', name }: { source?: Exclude<ProfileSource, 'builtin'>; name?: string } = {},
): ProfileEntry {
  const bytes = (data instanceof Uint8Array ? data : new Uint8Array(data)) as Bytes;
  const id = `icc:${profileFingerprint(bytes)}`;
  const known = profileRegistry.get(id);
  if (known) {
    if (source === 'user' && known.source !== 'user') {
      known.source = 'user';
      profileEvents.emit('change', id);
    }
    return known;
  }
  const parsed = readIccProfile(bytes);
  const model = usableModel(parsed, id);
  const { colorSpace, deviceClass } = parsed;
  const entry: ProfileEntry = {
    id,
    name: name || parsed.description,
    kind: KINDS[colorSpace] ?? colorSpace.trim(),
    source,
    deviceClass,
    bytes: () => bytes,
    model: () => model,
    version: parsed.version.text,
    parsed,
  };
  profileRegistry.set(id, entry);
  knownProfileKinds.set(id, { kind: entry.kind, name: entry.name });
  profileEvents.emit('change', id);
  return entry;
}

function usableModel(parsed: IccProfile, id: string): ProfileModel {
  const model = buildProfileModel(parsed, id);
  if (!model.toPcs('relative') && !model.toPcs('perceptual'))
    throw new IccProfileError('This profile cannot convert colors to the connection space.');
  return model;
}

/** Removes a loaded profile. Returns false for built-in and unknown ones. */
export function unregisterProfile(id: string): boolean {
  const entry = profileRegistry.get(id);
  if (!entry || entry.source === 'builtin') return false;
  profileRegistry.delete(id);
  knownProfileKinds.delete(id);
  profileEvents.emit('change', id);
  return true;
}

export const profileById = (id: string): ProfileEntry | undefined => profileRegistry.get(id);

/** Returns the conversions of a profile, or undefined if it is unknown or has none. */
export function profileModelOf(id: string): ProfileModel | undefined {
  try {
    return profileRegistry.get(id)?.model();
  } catch {
    return undefined;
  }
}

/**
 * Returns the file of a profile for embedding. For press models, this takes some tenths of a second the first
 * time.
 */
export function profileBytes(id: string): Uint8Array<ArrayBuffer> | null {
  return profileRegistry.get(id)?.bytes() ?? null;
}

/**
 * Returns the profiles of a kind in menu order, or all. `outputOnly` leaves out those that can't be a
 * destination.
 */
export function listProfiles(
  kind?: ProfileKind | null,
  { outputOnly = false }: { outputOnly?: boolean } = {},
): ProfileEntry[] {
  const entries = [...profileRegistry.values()].filter(
    entry => (!kind || entry.kind === kind) && (!outputOnly || isOutput(entry.id)),
  );
  const from = (source: ProfileSource) => entries.filter(entry => entry.source === source);
  const byName = (a: ProfileEntry, b: ProfileEntry) => a.name.localeCompare(b.name);
  return [...from('builtin'), ...from('user').sort(byName), ...from('embedded').sort(byName)];
}

function isOutput(id: string): boolean {
  const model = profileModelOf(id);
  return !!(model?.fromPcs('relative') ?? model?.fromPcs('perceptual'));
}

/** Like `listProfiles`, as menu options. */
export function profileOptions(
  kind?: ProfileKind | null,
  options?: { outputOnly?: boolean },
): [id: string, label: string][] {
  return listProfiles(kind, options).map(({ id, name, source }) => [
    id,
    source === 'embedded' ? `${name} (from a document)` : name,
  ]);
}

export function profileDisplayName(id: string): string {
  return profileRegistry.get(id)?.name ?? (id.startsWith('icc:') ? 'Missing profile' : id);
}

const DEFAULT_PROFILES = { RGB: 'srgb', CMYK: 'coatedWeb', Gray: 'gray22' };

/** Returns the id if a usable profile of the kind has it, or else the default for the kind. */
export function resolveProfileId(id: string, kind: keyof typeof DEFAULT_PROFILES): string {
  return profileRegistry.get(id)?.kind === kind && profileModelOf(id) ? id : DEFAULT_PROFILES[kind];
}
