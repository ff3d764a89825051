import { Emitter } from '../../../base/emitter';
import { writeGrayProfile, writePressProfile, writeRgbProfile } from '../icc/built-in-profiles';
import { GRAY_PROFILES, RGB_SPACES, rgbSpaceCurve } from '../icc/color-spaces';
import { type IccProfile, IccProfileError } from '../icc/icc-profile';
import { LAB_PROFILE_MODEL } from '../icc/plain-models';
import { PRESS_MODELS } from '../icc/press-models';
import { pressProfileModel } from '../icc/press-profile-model';
import { buildProfileModel, type ProfileModel } from '../icc/profile-model';
import { readIccProfile } from '../icc/read-profile';
import { knownProfileKinds, type ProfileKind } from './known-profiles';

export type ProfileSource = 'builtin' | 'user' | 'embedded';

/** A profile that colours can be given in. Bytes and conversions are made when they are first asked for. */
export interface ProfileEntry {
  /** The key of a built-in space, or `icc:` and the fingerprint of the bytes. */
  id: string;
  name: string;
  kind: ProfileKind;
  source: ProfileSource;
  /** Its ICC signature. */
  deviceClass: string;
  bytes(): Uint8Array<ArrayBuffer> | null;
  /** Fails for a profile that can't convert. */
  model(): ProfileModel;
  /** The key of a press model. */
  press?: string;
  /** These three only for loaded profiles. */
  version?: string;
  classLabel?: string;
  parsed?: IccProfile;
}

export interface ProfileEvents {
  /** A profile came, became the user's own, or went. */
  change: string;
  /** The user's stored profiles have been read. */
  loaded: undefined;
}

export const profileEvents = new Emitter<ProfileEvents>();

/** In the order of registration. */
const profileRegistry = new Map<string, ProfileEntry>();

export const CLASS_LABELS: Readonly<Record<string, string>> = {
  scnr: 'Input',
  mntr: 'Display',
  prtr: 'Output',
  link: 'Device Link',
  spac: 'Color Space',
  abst: 'Abstract',
  nmcl: 'Named Color',
};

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
  for (const [id, { label, primaries, white }] of Object.entries(RGB_SPACES))
    addWritten(id, label, { kind: 'RGB', deviceClass: 'mntr' }, () =>
      writeRgbProfile(label, primaries, white, rgbSpaceCurve(id)),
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

function once<T>(make: () => T): () => T {
  let made: { value: T } | undefined;
  return () => (made ??= { value: make() }).value;
}

/** Tells profiles apart by their content: 16 hexadecimal digits. */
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
 * Makes a profile known, and answers the entry that has the same bytes when there is one; what came with a document
 * becomes the user's own when the user loads it. Fails with an `IccProfileError` for what can't be used.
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
    classLabel: CLASS_LABELS[deviceClass] ?? deviceClass,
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

/** Forgets a loaded profile; answers false for a built-in or unknown one. */
export function unregisterProfile(id: string): boolean {
  const entry = profileRegistry.get(id);
  if (!entry || entry.source === 'builtin') return false;
  profileRegistry.delete(id);
  knownProfileKinds.delete(id);
  profileEvents.emit('change', id);
  return true;
}

export const profileById = (id: string): ProfileEntry | undefined => profileRegistry.get(id);

/** A profile's conversions; undefined when it is unknown or has none. */
export function profileModelOf(id: string): ProfileModel | undefined {
  try {
    return profileRegistry.get(id)?.model();
  } catch {
    return undefined;
  }
}

/** The ICC profile for files that carry it; those of presses take some tenths of a second the first time. */
export function profileBytes(id: string): Uint8Array<ArrayBuffer> | null {
  return profileRegistry.get(id)?.bytes() ?? null;
}

/** The profiles of a kind, or all, in the order of menus; `outputOnly` leaves out those that nothing converts to. */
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

/** The same for menus. */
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

/** The id when a profile of the kind has it and works, else the built-in default of the kind. */
export function resolveProfileId(id: string, kind: keyof typeof DEFAULT_PROFILES): string {
  return profileRegistry.get(id)?.kind === kind && profileModelOf(id) ? id : DEFAULT_PROFILES[kind];
}
