import { keepLatest } from '../../../base/keep-latest';
import { bradfordAdaptation, D50_WHITE, decodeLab, encodeLab, labToXyz, unit } from '../icc/color-math';
import type { ColorTransform } from '../icc/color-transform';
import { type Triple, transformTriple } from '../icc/matrix3';
import { type Calibration, calibratedModel } from '../icc/plain-models';
import { buildProfileModel, type ProfileModel } from '../icc/profile-model';
import { readIccProfile } from '../icc/read-profile';
import { profileFingerprint } from './profile-registry';
import { colorTransform } from './profile-transforms';

/** A color space in a PDF or PostScript file. The readers add further kinds. */
export interface ColorSpace {
  kind: string;
  /** The number of components. */
  n: number;
  /** The initial color. */
  initial: number[];
  /** Converts components to the working space. Channels are from 0 to 1. */
  toRGB(components: ArrayLike<number>): number[];
  /** A faster conversion for images. Undefined if `toRGB` is fast enough. */
  forPixels?(components: ArrayLike<number>): ArrayLike<number>;
  /** Whether the color space uses an ICC profile. */
  icc?: boolean;
  /** The range of each component, if it isn't 0 to 1. */
  ranges?: [number, number][];
  profileName?: string;
}

/** The working space and conversion options of file readers. Updated with the color settings. */
export const READER_COLOR_DEFAULTS = { rgb: 'srgb', intent: 'relative', bpc: true };

const KINDS: Readonly<Record<number, string>> = { 1: 'gray', 3: 'rgb', 4: 'cmyk' };

/** Creates a color space whose components are the channels of a profile. */
function profileColorSpace(
  model: ProfileModel,
  {
    kind = KINDS[model.channels] ?? 'rgb',
    normalize = components => Array.from({ length: model.channels }, (_, i) => unit(components[i])),
    extra = {},
  }: {
    kind?: string;
    /** Converts components to channels from 0 to 1. */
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

/** Null for unusable profiles. */
const iccSpaces = new Map<string, ColorSpace | null>();
const MOST_SPACES = 33;

/**
 * Returns the color space of an embedded profile. Returns null if it can't be used or has a different number
 * of channels than stated.
 */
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

/** Returns a Lab color space with a custom white point. */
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

/** Returns a calibrated gray or RGB color space. */
export function calibratedColorSpace(calibration: Calibration): ColorSpace {
  return profileColorSpace(calibratedModel(calibration));
}

/** The minimum number of hexadecimal digits of a profile. */
const FEWEST_DIGITS = 264;

/**
 * Returns the profile embedded in the comments of an EPS or PostScript file, or null if there is no readable
 * one.
 */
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
