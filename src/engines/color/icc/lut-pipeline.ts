import { type ColorFunction, clutEvaluator } from './clut';
import { decodeLab, encodeLab, labToXyz, unit, xyzToLab } from './color-math';
import type { IccCurve } from './icc-curve';
import type { Clut, LutTag, StagedLutTag } from './icc-profile';
import { type Matrix3, type Triple, transformTriple } from './matrix3';

interface Spaces {
  /** The profile connection space, `XYZ ` or `Lab `. */
  pcs: string;
  colorSpace: string;
}

/** Returns the conversion from device channels to D50 XYZ by a profile's table. */
export function tableToPcs(table: LutTag | StagedLutTag, { pcs, colorSpace }: Spaces): ColorFunction {
  const run = pipeline(table);
  const decode = pcs === 'Lab ' ? labDecoder(table) : decodeXyz;
  const toTable = usesOldLab(table, colorSpace) ? oldLab : same;
  return values => decode(run(toTable(values)));
}

/** Returns the conversion from D50 XYZ to device channels. */
export function tableFromPcs(table: LutTag | StagedLutTag, { pcs, colorSpace }: Spaces): ColorFunction {
  // In Lab tables, grays lie along the edges of cells and not along their diagonals, so tetrahedral
  // interpolation is unsuitable.
  const run = pipeline(table, { corners: pcs === 'Lab ' });
  const encode = pcs === 'Lab ' ? labEncoder(table) : encodeXyz;
  const fromTable = usesOldLab(table, colorSpace) ? newLab : same;
  return xyz => fromTable(run(encode(xyz)));
}

/** Older tables with 16 bits encode Lab with white at 0xff00. */
export const OLD_SCALE = 65280 / 65535;
const isOld = (table: LutTag | StagedLutTag): boolean => table.kind === 'lut' && table.bits === 16;

/** In Lab profiles, device colors have the same encoding as the connection space. */
const usesOldLab = (table: LutTag | StagedLutTag, colorSpace: string): boolean =>
  colorSpace === 'Lab ' && isOld(table);
const oldLab = (values: ArrayLike<number>): number[] => Array.from(values, value => value * OLD_SCALE);
const newLab = (values: number[]): number[] => values.map(value => unit(value / OLD_SCALE));
const same = <T>(values: T): T => values;

const XYZ_RANGE = 65535 / 32768;
const decodeXyz = (values: number[]): number[] => values.map(value => value * XYZ_RANGE);
const encodeXyz = (xyz: ArrayLike<number>): number[] => Array.from(xyz, value => unit(value / XYZ_RANGE));

function labDecoder(table: LutTag | StagedLutTag): ColorFunction {
  const scale = isOld(table) ? OLD_SCALE : 1;
  return values => labToXyz(decodeLab([values[0] / scale, values[1] / scale, values[2] / scale]));
}

function labEncoder(table: LutTag | StagedLutTag): ColorFunction {
  const scale = isOld(table) ? OLD_SCALE : 1;
  return xyz => encodeLab(xyzToLab(xyz)).map(value => value * scale);
}

/** Combines the stages of a table. Missing ones are skipped. */
function pipeline(table: LutTag | StagedLutTag, cells = {}): ColorFunction {
  const stages = (table.kind === 'lut' ? lutStages(table, cells) : stagedLutStages(table, cells)).filter(
    stage => !!stage,
  );
  return values => {
    let result = values as number[];
    for (const stage of stages) result = stage(result);
    return result;
  };
}

type Stage = ColorFunction | undefined;

function lutStages({ matrix, inCurves, clut, outCurves }: LutTag, cells: object): Stage[] {
  return [matrix && matrixStage(matrix), curveStage(inCurves), clutStage(clut, cells), curveStage(outCurves)];
}

function stagedLutStages({ kind, A, clut, M, matrix, B }: StagedLutTag, cells: object): Stage[] {
  const stages = [
    A && curveStage(A),
    clut && clutStage(clut, cells),
    M && curveStage(M),
    matrix && matrixStage(matrix.m, matrix.offset),
    curveStage(B),
  ];
  return kind === 'mAB' ? stages : stages.reverse();
}

function curveStage(curves: readonly IccCurve[]): ColorFunction {
  return values => curves.map((curve, i) => curve.eval(unit(values[i])));
}

function clutStage(clut: Clut, cells: object): ColorFunction {
  const evaluate = clutEvaluator(clut, cells);
  return values => evaluate(values) as number[];
}

function matrixStage(matrix: Matrix3, offset: Triple = [0, 0, 0]): ColorFunction {
  return values => transformTriple(matrix, values).map((value, i) => unit(value + offset[i]));
}
