import type { ColorFunction } from './clut';
import { bradfordAdaptation, D50_WHITE, decodeLab, encodeLab, labToXyz, unit, xyzToLab } from './color-math';
import { type Matrix3, multiply3, type Triple, transformTriple } from './matrix3';
import type { ProfileModel } from './profile-model';

const labToPcs: ColorFunction = values =>
  labToXyz(decodeLab([unit(values[0]), unit(values[1]), unit(values[2])]));
const pcsToLab: ColorFunction = xyz => encodeLab(xyzToLab(xyz));

/** Treats Lab as a device color space. */
export const LAB_PROFILE_MODEL: ProfileModel = {
  key: 'lab',
  name: 'CIE L*a*b* (D50)',
  colorSpace: 'Lab ',
  channels: 3,
  deviceClass: 'spac',
  version: 4,
  mediaWhite: D50_WHITE,
  toPcs: () => labToPcs,
  fromPcs: () => pcsToLab,
  blackPoint: () => [0, 0, 0],
};

export interface Calibration {
  white?: Triple;
  /** One value for gray, or three for RGB. */
  gamma?: readonly number[];
  /** The XYZ values of the first, second and third component. */
  matrix?: readonly number[] | null;
  channels?: 1 | 3;
}

/**
 * Returns a model for calibrated gray or RGB, as defined by a white point, gammas and a matrix in a file.
 * Only supports conversions from it.
 */
export function calibratedModel({
  white = [0.9505, 1, 1.089],
  gamma = [1, 1, 1],
  matrix = null,
  channels = 3,
}: Calibration = {}): ProfileModel {
  const adapt = bradfordAdaptation(white, D50_WHITE);
  const powers = Array.from({ length: channels }, (_, i) => gamma[i] || 1);
  const linear = (values: ArrayLike<number>) => powers.map((power, i) => unit(values[i]) ** power);
  let toPcs: ColorFunction;
  if (channels === 1) {
    const whitePcs = transformTriple(adapt, white);
    toPcs = values => {
      const [light] = linear(values);
      return whitePcs.map(value => value * light);
    };
  } else {
    const toXyz = multiply3(adapt, matrix ? transpose(matrix) : [1, 0, 0, 0, 1, 0, 0, 0, 1]);
    toPcs = values => transformTriple(toXyz, linear(values));
  }
  return {
    // Includes only the relevant gammas, whose number keeps the keys of gray and RGB different.
    key: `cal:${white}:${powers}:${matrix ?? ''}`,
    name: channels === 1 ? 'Calibrated Gray' : 'Calibrated RGB',
    colorSpace: channels === 1 ? 'GRAY' : 'RGB ',
    channels,
    deviceClass: 'spac',
    version: 2,
    mediaWhite: D50_WHITE,
    toPcs: () => toPcs,
    fromPcs: () => undefined,
  };
}

const transpose = (m: readonly number[]): Matrix3 => [m[0], m[3], m[6], m[1], m[4], m[7], m[2], m[5], m[8]];
