import { keepLatest } from '../../../base/keep-latest';
import { bradfordAdaptation, D50_WHITE, labToXyz, unit } from '../icc/color-math';
import type { ColorTransform } from '../icc/color-transform';
import { type Triple, transformTriple } from '../icc/matrix3';
import { type Calibration, calibratedModel, decodeLab, encodeLab } from '../icc/plain-models';
import { buildProfileModel, type ProfileModel } from '../icc/profile-model';
import { readIccProfile } from '../icc/read-profile';
import { profileFingerprint } from './profile-registry';
import { colorTransform } from './profile-transforms';

/** How a PDF or PostScript file gives colours; the readers add kinds of their own. */
export interface ColorSpace {
  kind: string;
  /** Number of components. */
  n: number;
  /** The components before a colour is set. */
  initial: number[];
  /** Channels from 0 to 1 in the working space. */
  toRGB(components: ArrayLike<number>): number[];
  /** The same for pictures, where the exact way would take minutes; absent where that is quick enough. */
  forPixels?(components: ArrayLike<number>): ArrayLike<number>;
  /** Converts by a profile. */
  icc?: boolean;
  /** The least and the largest value of each component, where that isn't 0 to 1. */
  ranges?: [number, number][];
  profileName?: string;
}

/** What the readers convert to and how. Follows the colour settings. */
export const READER_COLOR_DEFAULTS = { rgb: 'srgb', intent: 'relative', bpc: true };

const KINDS: Readonly<Record<number, string>> = { 1: 'gray', 3: 'rgb', 4: 'cmyk' };

/** The space whose components are the channels of a profile. */
function profileColorSpace(
  model: ProfileModel,
  {
    kind = KINDS[model.channels] ?? 'rgb',
    normalize = components => Array.from({ length: model.channels }, (_, i) => unit(components[i])),
    extra = {},
  }: {
    kind?: string;
    /** Turns components into channels from 0 to 1. */
    normalize?(components: ArrayLike<number>): number[];
    extra?: Partial<ColorSpace>;
  } = {},
): ColorSpace {
  const { intent, bpc } = READER_COLOR_DEFAULTS;
  const n = model.channels;
  let transform: ColorTransform | null = null;
  const find = () =>
    (transform ??=
      colorTransform(model, READER_COLOR_DEFAULTS.rgb, { intent, bpc }) ??
      colorTransform(model, 'srgb', { intent, bpc }));
  return {
    kind,
    n,
    initial: n === 4 ? [0, 0, 0, 1] : Array(n).fill(0),
    icc: true,
    ...extra,
    toRGB: components => find()?.convert(normalize(components)).slice(0, 3) ?? [0, 0, 0],
    forPixels: components => find()?.fast(normalize(components)) ?? [0, 0, 0],
  };
}

/** With null for profiles that can't be used. */
const iccSpaces = new Map<string, ColorSpace | null>();
const MOST_SPACES = 33;

/** The space of a profile that a file carries; null when it can't be used or has other channels than the file says. */
export function iccColorSpace(bytes: Uint8Array | null | undefined, channels: number): ColorSpace | null {
  if (!bytes?.length) return null;
  const fingerprint = profileFingerprint(bytes);
  const { rgb, intent, bpc } = READER_COLOR_DEFAULTS;
  const key = [fingerprint, channels, rgb, intent, bpc].join('|');
  const known = iccSpaces.get(key);
  if (known !== undefined) return known;
  return keepLatest(iccSpaces, key, makeIccSpace(bytes, channels, `file:${fingerprint}`), MOST_SPACES);
}

function makeIccSpace(bytes: Uint8Array, channels: number, key: string): ColorSpace | null {
  try {
    const profile = readIccProfile(bytes);
    const model = buildProfileModel(profile, key);
    if (model.channels !== channels || !model.toPcs('relative')) return null;
    const profileName = profile.description;
    if (profile.colorSpace !== 'Lab ') return profileColorSpace(model, { extra: { profileName } });
    return profileColorSpace(model, {
      kind: 'lab',
      normalize: encodeLab,
      extra: { profileName, ranges: labRanges([-128, 127, -128, 127]) },
    });
  } catch {
    return null;
  }
}

const labRanges = ([a0, a1, b0, b1]: readonly number[]): [number, number][] => [
  [0, 100],
  [a0, a1],
  [b0, b1],
];

/** Lab under a white of the file's own. */
export function labColorSpace(
  white: Triple = [0.9505, 1, 1.089],
  range: readonly number[] = [-100, 100, -100, 100],
): ColorSpace {
  const adapt = bradfordAdaptation(white, D50_WHITE);
  const model: ProfileModel = {
    key: `lab:${white}`,
    name: 'L*a*b*',
    colorSpace: 'Lab ',
    channels: 3,
    deviceClass: 'spac',
    version: 4,
    mediaWhite: D50_WHITE,
    toPcs: () => values => transformTriple(adapt, labToXyz(decodeLab(values), white)),
    fromPcs: () => undefined,
    blackPoint: () => [0, 0, 0],
  };
  return profileColorSpace(model, {
    kind: 'lab',
    normalize: encodeLab,
    extra: { ranges: labRanges(range) },
  });
}

/** Gray or RGB that a file describes by numbers. */
export function calibratedColorSpace(calibration: Calibration): ColorSpace {
  return profileColorSpace(calibratedModel(calibration));
}

/** The fewest hexadecimal digits that can be a profile. */
const FEWEST_DIGITS = 264;

/** The profile that an EPS or PostScript file carries in its comments; null without one that can be read. */
export function iccFromEps(text: string): Uint8Array<ArrayBuffer> | null {
  const begin = /^%%BeginICCProfile:([^\r\n]*)/im.exec(text);
  if (!begin || /\bbinary\s*$/i.test(begin[1])) return null;
  const start = begin.index + begin[0].length;
  const end = text.indexOf('%%EndICCProfile', start);
  if (end < 0) return null;
  const digits = text
    .slice(start, end)
    .replace(/^%/gm, '')
    .replace(/[^0-9a-f]/gi, '');
  if (digits.length < FEWEST_DIGITS) return null;
  return Uint8Array.from({ length: digits.length >> 1 }, (_, i) =>
    Number.parseInt(digits.slice(2 * i, 2 * i + 2), 16),
  );
}
