import { timeSlices } from '../../../base/time-slices';
import { detectBlackPoint, mapBlackPoint } from './black-point';
import { ClutSampling, type ColorFunction, clutEvaluator, type NumberArray } from './clut';
import { unit } from './color-math';
import type { Triple } from './matrix3';
import { intentOf, type ProfileModel, type RenderingIntent } from './profile-model';

/**
 * A table of colors at regular points, in which the last input varies fastest. A fast approximation of a
 * transform.
 */
export interface LutGrid {
  /** Sample points per input. */
  n: number;
  nIn: number;
  nOut: number;
  data: Float32Array;
  eval(values: ArrayLike<number>, out?: NumberArray): NumberArray;
}

export interface TransformOptions {
  /** A rendering intent. Invalid values are treated as `relative`. */
  intent?: string;
  /** Black point compensation. */
  bpc?: boolean;
}

/** Converts the channels of one device to those of another. All channels are from 0 to 1. */
export interface ColorTransform {
  key: string;
  nIn: number;
  nOut: number;
  /** Converts exactly. For single colors. */
  convert: ColorFunction;
  /** Converts with the lookup table, which is built by the first call. For pixels. */
  fast(values: ArrayLike<number>, out?: NumberArray): NumberArray;
  /** Returns the lookup table with `n` points per input. Cached. */
  lut(n?: number): LutGrid;
  /**
   * Builds the lookup table in time slices to keep the page responsive. Afterwards, `lut` and `fast` use it.
   */
  prepare(n?: number): Promise<LutGrid>;
  /** The default number of points per input. */
  grid?: number;
}

/** Creates the transform between two profiles. Throws if one of them doesn't support its direction. */
export function buildTransform(
  source: ProfileModel,
  destination: ProfileModel,
  options: TransformOptions = {},
): ColorTransform {
  const intent = intentOf(options.intent);
  const bpc = !!options.bpc;
  const intents = [intent, 'perceptual', 'relative'] as const;
  const toPcs = firstOf(intents, each => source.toPcs(each));
  if (!toPcs) throw new Error(`“${source.name}” cannot be used as a source profile.`);
  const fromPcs = firstOf(intents, each => destination.fromPcs(each));
  if (!fromPcs) throw new Error(`“${destination.name}” cannot be used as a destination profile.`);
  const adjust = pcsStep(source, destination, intent, bpc);
  return makeTransform({
    key: transformKey(source, destination, { intent, bpc }),
    nIn: source.channels,
    nOut: destination.channels,
    convert: values => {
      const xyz = toPcs(values);
      return fromPcs(adjust ? adjust(xyz) : xyz).map(unit);
    },
    grid: destination.costly && source.channels === 3 ? 17 : undefined,
  });
}

/** Returns the cache key of a transform. */
export function transformKey(
  source: ProfileModel,
  destination: ProfileModel,
  { intent, bpc }: TransformOptions,
): string {
  return `${source.key}>${destination.key}|${intentOf(intent)}|${bpc ? 1 : 0}`;
}

/** Returns the key of `chainTransforms`. */
export function chainKey(first: ColorTransform, second: ColorTransform): string {
  return `${first.key}»${second.key}`;
}

/** Combines two transforms in sequence. */
export function chainTransforms(first: ColorTransform, second: ColorTransform): ColorTransform {
  const [convertFirst, convertSecond] = [first, second].map(each =>
    each.grid ? (each.fast as ColorFunction) : each.convert,
  );
  const chain = makeTransform({
    key: chainKey(first, second),
    nIn: first.nIn,
    nOut: second.nOut,
    convert: values => convertSecond(convertFirst(values)),
  });
  const { prepare } = chain;
  chain.prepare = async n => {
    for (const each of [first, second]) if (each.grid) await each.prepare();
    return prepare(n);
  };
  return chain;
}

const DEFAULT_POINTS: Readonly<Record<number, number>> = { 1: 256, 3: 33, 4: 17 };

function makeTransform(
  base: Pick<ColorTransform, 'key' | 'nIn' | 'nOut' | 'convert' | 'grid'>,
): ColorTransform {
  const { nIn, nOut, convert, grid } = base;
  const samplings = new Map<number, { sampling: ClutSampling; lut: LutGrid }>();
  const start = (n = grid ?? DEFAULT_POINTS[nIn] ?? 9) => {
    let started = samplings.get(n);
    if (!started) {
      const sampling = new ClutSampling(n, nIn, nOut, convert);
      const evaluate = clutEvaluator(sampling.clut, { corners: nIn === 4 });
      started = { sampling, lut: { n, nIn, nOut, data: sampling.clut.data, eval: evaluate } };
      samplings.set(n, started);
    }
    return started;
  };
  let usual: LutGrid | undefined;
  const transform: ColorTransform = {
    ...base,
    lut: n => {
      const { sampling, lut } = start(n);
      sampling.fill();
      return lut;
    },
    prepare: async n => {
      const { sampling, lut } = start(n);
      const pause = timeSlices();
      for (; !sampling.isDone; await pause()) sampling.fill(16);
      return lut;
    },
    fast: (values, out) => (usual ??= transform.lut()).eval(values, out),
  };
  return transform;
}

function firstOf<T, R>(items: readonly T[], find: (item: T) => R | undefined): R | undefined {
  for (const item of items) {
    const found = find(item);
    if (found) return found;
  }
  return undefined;
}

/** Returns the adjustment of XYZ values between two devices, or undefined if there is none. */
function pcsStep(
  source: ProfileModel,
  destination: ProfileModel,
  intent: RenderingIntent,
  bpc: boolean,
): ((xyz: ArrayLike<number>) => number[]) | undefined {
  if (intent === 'absolute') return scaleWhite(source.mediaWhite, destination.mediaWhite);
  // Version 4 tables require black point compensation for these intents, regardless of the user's choice.
  if (!bpc && (destination.version < 4 || intent === 'relative')) return undefined;
  return mapBlackPoint(
    detectBlackPoint(source, intent, { asSource: true }),
    detectBlackPoint(destination, intent),
  );
}

function scaleWhite(from: Triple, to: Triple): ((xyz: ArrayLike<number>) => number[]) | undefined {
  const ratios = from.map((white, i) => white / to[i]);
  if (ratios.every(ratio => Math.abs(ratio - 1) <= 1e-4)) return undefined;
  return xyz => ratios.map((ratio, i) => ratio * xyz[i]);
}
