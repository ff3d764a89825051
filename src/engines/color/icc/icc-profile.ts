import { UserError } from '../../../base/user-error';
import type { IccCurve } from './icc-curve';
import type { Matrix3, Triple } from './matrix3';

/** A profile that can't be read or used; the message is for the user. */
export class IccProfileError extends UserError {
  override name = 'IccProfileError';
}

/** The colour spaces of profiles by their signature, with their numbers of channels. */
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

/** A colour table over a grid: the first input varies slowest, and the outputs of one point lie side by side. */
export interface Clut {
  /** Points of each input. */
  grid: readonly number[];
  inputs: number;
  outputs: number;
  data: Float32Array;
  /** With how many bytes a value is written where the kind of table leaves the choice; absent means 2. */
  precision?: 1 | 2;
}

/** The older kind of conversion table, whose connection space is Lab or XYZ in its own encoding. */
export interface LutTag {
  kind: 'lut';
  bits: 8 | 16;
  inputs: number;
  outputs: number;
  /** Absent when it would change nothing. */
  matrix?: Matrix3;
  inCurves: readonly IccCurve[];
  clut: Clut;
  outCurves: readonly IccCurve[];
}

/** The newer kind: `mAB` leads from device colours to the connection space, `mBA` back. Absent stages do nothing. */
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
  /** Of a type that conversions don't need. */
  | { kind: 'raw'; type: string }
  /** Can't be read; the rest of the profile may still serve. */
  | { kind: 'bad'; error: string };

export interface IccProfile {
  bytes: Uint8Array<ArrayBuffer>;
  size: number;
  version: { major: number; minor: number; bugfix: number; text: string };
  /** Signatures keep the spaces at their end. */
  deviceClass: string;
  colorSpace: string;
  /** The connection space, `XYZ ` or `Lab `. */
  pcs: string;
  channels: number;
  intent: number;
  illuminant: Triple;
  creator: string;
  /** Hexadecimal, or empty. */
  id: string;
  tags: ReadonlyMap<string, IccTag>;
  description: string;
  copyright: string;
  whitePoint?: Triple;
  blackPoint?: Triple;
}

/** The tag with a signature if it is of one of these kinds. */
export function tagOf<K extends IccTag['kind']>(
  { tags }: Pick<IccProfile, 'tags'>,
  signature: string,
  ...kinds: K[]
): Extract<IccTag, { kind: K }> | undefined {
  const tag = tags.get(signature);
  return tag && (kinds as string[]).includes(tag.kind) ? (tag as Extract<IccTag, { kind: K }>) : undefined;
}
