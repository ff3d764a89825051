import { timeSlices } from '../../../base/time-slices';
import { detectBlackPoint, mapBlackPoint } from './black-point';
import { ClutSampling, type ColorFunction, clutEvaluator, type NumberArray } from './clut';
import { unit } from './color-math';
import type { Triple } from './matrix3';
import { intentOf, type ProfileModel, type RenderingIntent } from './profile-model';

/** Colours at regular points of all inputs, the last input varying fastest: a quick stand-in for a transform. */
export interface LutGrid {
  /** Points of each input. */
  n: number;
  nIn: number;
  nOut: number;
  data: Float32Array;
  eval(values: ArrayLike<number>, out?: NumberArray): NumberArray;
}

export interface TransformOptions {
  /** Anything that is no intent means `relative`. */
  intent?: string;
  /** Black point compensation. */
  bpc?: boolean;
}

/** Converts the channels of one device, 0 to 1, into those of another. */
export interface ColorTransform {
  key: string;
  nIn: number;
  nOut: number;
  /** Exact; for single colours. */
  convert: ColorFunction;
  /** Through the grid, which the first call makes; for pixels. */
  fast(values: ArrayLike<number>, out?: NumberArray): NumberArray;
  /** The grid with so many points of each input, made once. */
  lut(n?: number): LutGrid;
  /** Makes the grid in slices, so that the page goes on running; `lut` and `fast` then have it at once. */
  prepare(n?: number): Promise<LutGrid>;
  /** How many points the grid has where nobody says. */
  grid?: number;
}

/** Joins two profiles; fails with a sentence when one of them lacks its direction. */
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

/** Names a transform in caches. */
export function transformKey(
  source: ProfileModel,
  destination: ProfileModel,
  { intent, bpc }: TransformOptions,
): string {
  return `${source.key}>${destination.key}|${intentOf(intent)}|${bpc ? 1 : 0}`;
}

/** One transform after the other; those that are missing are passed over. */
export function chainTransforms(...members: (ColorTransform | null | undefined)[]): ColorTransform {
  const transforms = members.filter(member => !!member);
  const steps = transforms.map(each => (each.grid ? (each.fast as ColorFunction) : each.convert));
  const chain = makeTransform({
    key: transforms.map(each => each.key).join('»'),
    nIn: transforms[0]?.nIn ?? 0,
    nOut: transforms.at(-1)?.nOut ?? 0,
    convert: values => {
      let result = values as number[];
      for (const step of steps) result = step(result);
      return result;
    },
  });
  const { prepare } = chain;
  chain.prepare = async n => {
    for (const each of transforms) if (each.grid) await each.prepare();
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

/** What happens to XYZ between the two devices; undefined for nothing. */
function pcsStep(
  source: ProfileModel,
  destination: ProfileModel,
  intent: RenderingIntent,
  bpc: boolean,
): ((xyz: ArrayLike<number>) => number[]) | undefined {
  if (intent === 'absolute') return scaleWhite(source.mediaWhite, destination.mediaWhite);
  // The tables of version 4 expect their own black under these intents, whatever the user wants.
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
