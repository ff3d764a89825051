import { UserError } from '../../../base/user-error';
import type { IccCurve } from './icc-curve';
import type { Matrix3, Triple } from './matrix3';

/** Thrown if a profile can't be read or used. The message is shown to the user. */
export class IccProfileError extends UserError {
  override name = 'IccProfileError';
}

/** The number of channels of each color space, by ICC signature. */
export const ICC_COLOR_SPACES: Readonly<Record<string, number>> = {
  'XYZ ': 3,
  'Lab ': 3,
  'Luv ': 3,
  YCbr: 3,
  'Yxy ': 3,
  'RGB ': 3,
  GRAY: 1,
  'HSV ': 3,
  'HLS ': 3,
  CMYK: 4,
  'CMY ': 3,
  ...Object.fromEntries([...'23456789ABCDEF'].map(digit => [`${digit}CLR`, Number.parseInt(digit, 16)])),
};

/** A color table. The first input varies slowest, and the outputs of a point are adjacent. */
export interface Clut {
  /** Sample points of each input. */
  grid: readonly number[];
  inputs: number;
  outputs: number;
  data: Float32Array;
}

/** The older type of conversion table, with its own encoding of Lab or XYZ. */
export interface LutTag {
  kind: 'lut';
  bits: 8 | 16;
  inputs: number;
  outputs: number;
  /** Undefined for an identity matrix. */
  matrix?: Matrix3;
  inCurves: readonly IccCurve[];
  clut: Clut;
  outCurves: readonly IccCurve[];
}

/**
 * The newer type of conversion table. `mAB` converts device colors to the connection space, `mBA` the other
 * way. Missing stages have no effect.
 */
export interface StagedLutTag {
  kind: 'mAB' | 'mBA';
  inputs: number;
  outputs: number;
  A?: readonly IccCurve[];
  clut?: Clut;
  M?: readonly IccCurve[];
  matrix?: { m: Matrix3; offset: Triple };
  B: readonly IccCurve[];
}

export type IccTag =
  | { kind: 'XYZ'; values: readonly Triple[] }
  | { kind: 'curve'; curve: IccCurve }
  | { kind: 'text'; text: string }
  | { kind: 'sf32'; values: readonly number[] }
  | LutTag
  | StagedLutTag
  /** A tag type that conversions don't need. */
  | { kind: 'raw'; type: string }
  /** An unreadable tag. The rest of the profile may still be usable. */
  | { kind: 'bad'; error: string };

export interface IccProfile {
  /** In bytes. */
  size: number;
  version: { major: number; text: string };
  /** Signatures include trailing spaces. */
  deviceClass: string;
  colorSpace: string;
  /** The profile connection space, `XYZ ` or `Lab `. */
  pcs: string;
  channels: number;
  creator: string;
  tags: ReadonlyMap<string, IccTag>;
  description: string;
  copyright: string;
  whitePoint?: Triple;
}

/** Returns a tag if it has one of the given kinds. */
export function tagOf<K extends IccTag['kind']>(
  { tags }: Pick<IccProfile, 'tags'>,
  signature: string,
  ...kinds: K[]
): Extract<IccTag, { kind: K }> | undefined {
  const tag = tags.get(signature);
  return tag && (kinds as string[]).includes(tag.kind) ? (tag as Extract<IccTag, { kind: K }>) : undefined;
}
