import { decodeSrgb, encodeSrgb } from '../../../base/srgb-curve';
import {
  columns3,
  diagonal3,
  invert3,
  type Matrix3,
  multiply3,
  type Triple,
  transformTriple,
} from './matrix3';

/** A CIE xy chromaticity. */
export type Chromaticity = readonly [x: number, y: number];

/** The D50 white point, which all XYZ and Lab values are relative to. */
export const D50_WHITE: Triple = [0.9642, 1, 0.8249];

export const D65_CHROMATICITY: Chromaticity = [0.3127, 0.329];

const BRADFORD: Matrix3 = [0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296];
const BRADFORD_BACK = invert3(BRADFORD)!;

/** Limits a channel to the range from 0 to 1. Returns 0 for invalid numbers. */
export function unit(value: number): number {
  return value > 0 ? (value < 1 ? value : value === Number.POSITIVE_INFINITY ? 0 : 1) : 0;
}

/** Returns the XYZ values of a chromaticity with luminance 1. */
export function chromaticityToXyz([x, y]: Chromaticity): [number, number, number] {
  return [x / y, 1, (1 - x - y) / y];
}

/** Returns the Bradford adaptation, which converts XYZ values between two white points. */
export function bradfordAdaptation(from: Triple, to: Triple): Matrix3 {
  const source = transformTriple(BRADFORD, from);
  const target = transformTriple(BRADFORD, to);
  const gains = diagonal3(target.map((value, i) => value / source[i]));
  return multiply3(BRADFORD_BACK, multiply3(gains, BRADFORD));
}

/** Returns the matrix from linear RGB to XYZ, relative to the space's own white point. */
export function nativeRgbMatrix(primaries: readonly Chromaticity[], white: Chromaticity): Matrix3 {
  const [r, g, b] = primaries.map(chromaticityToXyz);
  const columns = columns3(r, g, b);
  const amounts = transformTriple(invert3(columns)!, chromaticityToXyz(white));
  return multiply3(columns, diagonal3(amounts));
}

/** Returns the matrix from linear RGB to XYZ, relative to D50. */
export function rgbToXyzMatrix(primaries: readonly Chromaticity[], white: Chromaticity): Matrix3 {
  return multiply3(
    bradfordAdaptation(chromaticityToXyz(white), D50_WHITE),
    nativeRgbMatrix(primaries, white),
  );
}

const LAB_EPSILON = 216 / 24389;
const LAB_KAPPA = 24389 / 27;

export function xyzToLab(xyz: ArrayLike<number>): [number, number, number] {
  const x = labCurve(xyz[0] / D50_WHITE[0]);
  const y = labCurve(xyz[1] / D50_WHITE[1]);
  const z = labCurve(xyz[2] / D50_WHITE[2]);
  return [116 * y - 16, 500 * (x - y), 200 * (y - z)];
}

export function labToXyz(lab: ArrayLike<number>, white: Triple = D50_WHITE): [number, number, number] {
  const y = (lab[0] + 16) / 116;
  return [
    white[0] * labCurveBack(y + lab[1] / 500),
    white[1] * labCurveBack(y),
    white[2] * labCurveBack(y - lab[2] / 200),
  ];
}

const labCurve = (t: number): number => (t > LAB_EPSILON ? Math.cbrt(t) : (LAB_KAPPA * t + 16) / 116);
const labCurveBack = (t: number): number => (t > 6 / 29 ? t ** 3 : (116 * t - 16) / LAB_KAPPA);

/** Encodes a Lab color in channels from 0 to 1. */
export function encodeLab(lab: ArrayLike<number>): [number, number, number] {
  return [unit(lab[0] / 100), unit((lab[1] + 128) / 255), unit((lab[2] + 128) / 255)];
}

export function decodeLab(channels: ArrayLike<number>): [number, number, number] {
  return [channels[0] * 100, channels[1] * 255 - 128, channels[2] * 255 - 128];
}

/** Returns the distance of two Lab colors. A difference of 1 is barely visible. */
export function deltaE76(a: ArrayLike<number>, b: ArrayLike<number>): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

export const SRGB_PRIMARIES: readonly Chromaticity[] = [
  [0.64, 0.33],
  [0.3, 0.6],
  [0.15, 0.06],
];
const SRGB_MATRIX = rgbToXyzMatrix(SRGB_PRIMARIES, D65_CHROMATICITY);
const SRGB_MATRIX_BACK = invert3(SRGB_MATRIX)!;

/** Converts an sRGB color with channels from 0 to 1 to D50 XYZ. */
export function srgbToXyz(rgb: ArrayLike<number>): [number, number, number] {
  return transformTriple(SRGB_MATRIX, [
    decodeSrgb(unit(rgb[0])),
    decodeSrgb(unit(rgb[1])),
    decodeSrgb(unit(rgb[2])),
  ]);
}

/** Converts D50 XYZ to sRGB. Without `clamp`, colors outside the gamut have channels outside 0 to 1. */
export function xyzToSrgb(xyz: ArrayLike<number>, clamp = true): [number, number, number] {
  const channel = clamp
    ? (v: number) => unit(encodeSrgb(unit(v)))
    : (v: number) => Math.sign(v) * encodeSrgb(Math.abs(v));
  const [r, g, b] = transformTriple(SRGB_MATRIX_BACK, xyz);
  return [channel(r), channel(g), channel(b)];
}

/** Converts D50 Lab to sRGB with channels from 0 to 255. */
export function labToSrgb(l: number, a: number, b: number): [r: number, g: number, b: number] {
  const [red, green, blue] = xyzToSrgb(labToXyz([l, a, b]));
  return [Math.round(255 * red), Math.round(255 * green), Math.round(255 * blue)];
}

/** Increases the saturation of a color, or decreases it for factors below 1. The luminance is kept. */
export function saturateRgb([r, g, b]: ArrayLike<number> & Iterable<number>, factor: number): number[] {
  const gray = 0.2126 * r + 0.7152 * g + 0.0722 * b;
  return [r, g, b].map(channel => unit(gray + (channel - gray) * factor));
}
