import type { ColorFunction } from './clut';
import { D50_WHITE, labToXyz, unit, xyzToLab } from './color-math';
import { type IccCurve, invertCurve } from './icc-curve';
import { type IccProfile, type LutTag, type StagedLutTag, tagOf } from './icc-profile';
import { tableFromPcs, tableToPcs } from './lut-pipeline';
import { columns3, invert3, type Matrix3, type Triple, transformTriple } from './matrix3';

export type RenderingIntent = 'perceptual' | 'relative' | 'saturation' | 'absolute';

export const RENDERING_INTENTS: readonly RenderingIntent[] = [
  'perceptual',
  'relative',
  'saturation',
  'absolute',
];

/** Validates a rendering intent. Defaults to relative colorimetric. */
export function intentOf(intent: unknown): RenderingIntent {
  return RENDERING_INTENTS.find(each => each === intent) ?? 'relative';
}

/** Converts between the colors of a device and XYZ relative to D50. */
export interface ProfileModel {
  /** The cache key. Models with the same key convert identically. */
  key: string;
  name: string;
  /** The ICC signature. */
  colorSpace: string;
  channels: number;
  deviceClass: string;
  /** The major version. */
  version: number;
  mediaWhite: Triple;
  profile?: IccProfile;
  /** The matrix from linear RGB to XYZ, for profiles with a matrix and curves. */
  matrix?: Matrix3;
  lutBased?: boolean;
  toPcs(intent: RenderingIntent): ColorFunction | undefined;
  fromPcs(intent: RenderingIntent): ColorFunction | undefined;
  blackPoint?(intent: RenderingIntent): Triple;
  /** The key of a press model. */
  press?: string;
  /** Whether conversions to this device are slow, so that fewer points are sampled. */
  costly?: boolean;
}

type Table = LutTag | StagedLutTag;

interface Directions {
  to?: ColorFunction;
  from?: ColorFunction;
}

const TABLE_OF_INTENT = { perceptual: 0, relative: 1, saturation: 2, absolute: 1 };

/** Creates the conversions of a profile. Throws if it has none. */
export function buildProfileModel(profile: IccProfile, key: string): ProfileModel {
  const { colorSpace, channels, deviceClass, description, version, whitePoint } = profile;
  const shaper = matrixShaper(profile);
  const plain: Directions | undefined = shaper ?? grayCurve(profile);
  const lutBased = ['A2B0', 'A2B1', 'B2A0', 'B2A1'].some(signature => tableOf(profile, signature));
  if (!lutBased && !plain) throw new Error('This profile has no color conversion tables.');

  // A table can be shared by several intents.
  const made = {
    A2B: new Map<Table, ColorFunction | undefined>(),
    B2A: new Map<Table, ColorFunction | undefined>(),
  };
  const direction = (prefix: 'A2B' | 'B2A', intent: RenderingIntent): ColorFunction | undefined => {
    const table =
      tableOf(profile, `${prefix}${TABLE_OF_INTENT[intentOf(intent)]}`) ?? tableOf(profile, `${prefix}0`);
    if (!table) return prefix === 'A2B' ? plain?.to : plain?.from;
    if (!made[prefix].has(table)) made[prefix].set(table, throughTable(profile, prefix, table));
    return made[prefix].get(table);
  };
  return {
    key,
    name: description,
    colorSpace,
    channels,
    deviceClass,
    version: version.major,
    mediaWhite: deviceClass === 'mntr' ? D50_WHITE : (whitePoint ?? D50_WHITE),
    profile,
    matrix: shaper?.matrix,
    lutBased,
    toPcs: intent => direction('A2B', intent),
    fromPcs: intent => direction('B2A', intent),
  };
}

const tableOf = (profile: IccProfile, signature: string): Table | undefined =>
  tagOf(profile, signature, 'lut', 'mAB', 'mBA');

/** Ignores tables whose number of channels doesn't match the profile. */
function throughTable(
  { channels, pcs, colorSpace }: IccProfile,
  prefix: 'A2B' | 'B2A',
  table: Table,
): ColorFunction | undefined {
  const [inputs, outputs] = prefix === 'A2B' ? [channels, 3] : [3, channels];
  if (table.inputs !== inputs || table.outputs !== outputs) return undefined;
  return (prefix === 'A2B' ? tableToPcs : tableFromPcs)(table, { pcs, colorSpace });
}

const curveOf = (profile: IccProfile, signature: string): IccCurve | undefined =>
  tagOf(profile, signature, 'curve')?.curve;

function matrixShaper(profile: IccProfile): (Directions & { matrix: Matrix3 }) | undefined {
  if (profile.colorSpace !== 'RGB ') return undefined;
  const [r, g, b] = ['rXYZ', 'gXYZ', 'bXYZ'].map(signature => tagOf(profile, signature, 'XYZ')?.values[0]);
  const [red, green, blue] = ['rTRC', 'gTRC', 'bTRC'].map(signature => curveOf(profile, signature));
  if (!r || !g || !b || !red || !green || !blue) return undefined;
  const matrix = columns3(r, g, b);
  const back = invert3(matrix);
  return {
    matrix,
    to: rgb =>
      transformTriple(matrix, [red.eval(unit(rgb[0])), green.eval(unit(rgb[1])), blue.eval(unit(rgb[2]))]),
    from: back ? shaperBack(back, [red, green, blue]) : undefined,
  };
}

function shaperBack(back: Matrix3, curves: IccCurve[]): ColorFunction {
  // Most profiles use the same curve for all three channels.
  const inverses = new Map(curves.map(curve => [curve, invertCurve(curve)]));
  const [red, green, blue] = curves.map(curve => inverses.get(curve)!);
  return xyz => {
    const [r, g, b] = transformTriple(back, xyz);
    return [red(unit(r)), green(unit(g)), blue(unit(b))];
  };
}

function grayCurve(profile: IccProfile): Directions | undefined {
  const curve = profile.colorSpace === 'GRAY' ? curveOf(profile, 'kTRC') : undefined;
  if (!curve) return undefined;
  const back = invertCurve(curve);
  if (profile.pcs === 'Lab ')
    return {
      to: gray => labToXyz([100 * curve.eval(unit(gray[0])), 0, 0]),
      from: xyz => [back(unit(xyzToLab(xyz)[0] / 100))],
    };
  return {
    to: gray => {
      const luminance = curve.eval(unit(gray[0]));
      return D50_WHITE.map(white => white * luminance);
    },
    from: xyz => [back(unit(xyz[1]))],
  };
}
