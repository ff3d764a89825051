import { type Chromaticity, D65_CHROMATICITY, nativeRgbMatrix, SRGB_PRIMARIES } from './color-math';
import type { CurveSpec } from './icc-curve';
import type { Matrix3 } from './matrix3';
import { dotArea } from './press-models';

/** A built-in RGB color space. */
export interface RgbSpace {
  label: string;
  /** Of red, green and blue. */
  primaries: readonly Chromaticity[];
  white: Chromaticity;
  /** Converts an encoded channel to linear light. */
  curve: CurveSpec;
}

const SRGB_CURVE: CurveSpec = {
  kind: 'para',
  type: 3,
  params: [2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045],
};

function rgbSpace(label: string, primaries: readonly Chromaticity[], gamma?: number): RgbSpace {
  const curve: CurveSpec = gamma ? { kind: 'para', type: 0, params: [gamma] } : SRGB_CURVE;
  return { label, primaries, white: D65_CHROMATICITY, curve };
}

/** In menu order. The monitor isn't calibrated, so its values are treated as sRGB. */
export const RGB_SPACES: Readonly<Record<string, RgbSpace>> = {
  srgb: rgbSpace('sRGB (IEC 61966-2.1)', SRGB_PRIMARIES),
  p3: rgbSpace('Display P3', [
    [0.68, 0.32],
    [0.265, 0.69],
    [0.15, 0.06],
  ]),
  rec709: rgbSpace('Rec. 709 (gamma 2.4)', SRGB_PRIMARIES, 2.4),
  rec2020: rgbSpace(
    'Rec. 2020',
    [
      [0.708, 0.292],
      [0.17, 0.797],
      [0.131, 0.046],
    ],
    2.4,
  ),
  wide: rgbSpace(
    'Wide Gamut Print RGB (gamma 2.2)',
    [
      [0.64, 0.33],
      [0.21, 0.71],
      [0.15, 0.06],
    ],
    2.2,
  ),
  mac18: rgbSpace(
    'Legacy Mac RGB (gamma 1.8)',
    [
      [0.625, 0.34],
      [0.28, 0.595],
      [0.155, 0.07],
    ],
    1.8,
  ),
  monitor: rgbSpace('Monitor RGB (this display)', SRGB_PRIMARIES),
};

/**
 * Returns the matrix from linear channels to XYZ, relative to the space's own white point. Defaults to sRGB
 * for unknown spaces.
 */
export function rgbSpaceMatrix(key: string): Matrix3 {
  const { primaries, white } = Object.hasOwn(RGB_SPACES, key) ? RGB_SPACES[key] : RGB_SPACES.srgb;
  return nativeRgbMatrix(primaries, white);
}

/** A built-in gray space. Maps gray values, where 1 is white, to luminance. */
export interface GraySpace {
  label: string;
  deviceClass: 'mntr' | 'prtr';
  luminance(value: number): number;
}

export const GRAY_PROFILES: Readonly<Record<string, GraySpace>> = {
  gray22: { label: 'Gray Gamma 2.2', deviceClass: 'mntr', luminance: v => v ** 2.2 },
  gray18: { label: 'Gray Gamma 1.8', deviceClass: 'mntr', luminance: v => v ** 1.8 },
  dotgain20: { label: 'Gray Dot Gain 20%', deviceClass: 'prtr', luminance: v => 1 - dotArea(1 - v, 0.2) },
};
