import { getOrMake } from '../../../base/get-or-make';
import { decodeSrgb, encodeSrgb } from '../../../base/srgb-curve';
import { hexToRgb01 } from '../../paint/color';
import { unit } from './color-math';
import { type Overprints, overprintsOf, printDots } from './overprints';
import {
  BLACK_GENERATION,
  dotArea,
  type Overprint,
  PROCESS_INKS,
  type PressModel,
  pressModelOf,
} from './press-models';
import { solveInks, type Three } from './solve-inks';

/** The precomputed data of a press model. Colors are RGB values from 0 to 1. */
export interface PressState {
  model: PressModel;
  paper: Three;
  /** The colors of solid inks, in the order of `PROCESS_INKS`. */
  inks: readonly Three[];
  overprints: Overprints;
  /** The darkness above which black ink is used. */
  start: number;
  /** The darkest neutral color: full black, with the remaining ink limit distributed to the other inks. */
  richBlack: readonly [c: number, m: number, y: number, k: number];
  /** Its color relative to the paper. */
  blackRel: Three;
}

const states = new WeakMap<PressModel, PressState>();

/** Returns the data of a press model. Cached. */
export function pressStateOf(press: string | PressModel): PressState {
  const model = pressModelOf(press);
  return getOrMake(states, model, () => makeState(model));
}

function makeState(model: PressModel): PressState {
  const inks = PROCESS_INKS.map(ink => hexToRgb01(model.inks[ink]));
  const rest = Math.min(1, Math.max(0, model.til / 100 - model.kmax) / 3);
  const state: PressState = {
    model,
    paper: hexToRgb01(model.paper),
    inks,
    overprints: overprintsOf(printed => solidColor(model, printed)),
    start: BLACK_GENERATION[model.bg],
    richBlack: [rest, rest, rest, model.kmax],
    blackRel: [0, 0, 0],
  };
  state.blackRel = inkReflectance(state, state.richBlack);
  return state;
}

/** Returns the color of overlapping solid inks, relative to the paper. */
function solidColor({ inks, overprints }: PressModel, printed: readonly number[]): Three {
  const names = PROCESS_INKS.filter((_, i) => printed[i]);
  if (!names.length) return [1, 1, 1];
  const [first, ...others] = names;
  return hexToRgb01(others.length ? (overprints[names.join('') as Overprint] ?? '#000000') : inks[first]);
}

/** Returns the color of inks relative to the paper. Channels are from 0 to 1. */
export function inkReflectance({ overprints, model }: PressState, cmyk: ArrayLike<number>): Three {
  const rgb: Three = [1, 1, 1];
  const areas = PROCESS_INKS.map((_, ink) => dotArea(unit(cmyk[ink]), model.gain));
  printDots(overprints, areas, rgb);
  return rgb;
}

/**
 * Returns the inks that print a color, from 0 to 1. With `blackMap`, black becomes the darkest neutral of the
 * press, and all other colors are adjusted accordingly. Without it, colors are matched exactly as far as the
 * press allows.
 */
export function pressRgbToCmyk(
  state: PressState,
  rgb: ArrayLike<number>,
  blackMap = true,
): [number, number, number, number] {
  const { blackRel, model, start } = state;
  const target = blackRel.map((black, t) => {
    const value = unit(rgb[t]);
    return blackMap ? overBlack(value, black) : value;
  }) as Three;
  const lightness = withoutBlack(Math.max(...target), Math.max(...blackRel));
  let k = Math.min(blackInk(1 - lightness, start) * model.kmax, model.kmax);
  let solved = solveInks(state, target, k);
  if (!solved) return [0, 0, 0, k];
  // If black ink makes the color too dark, it is partly replaced with the other inks.
  for (let i = 0; i < 6 && k > 0.005 && darkness(target, solved.rgb) >= 0.01; i++) {
    k *= 0.6;
    solved = solveInks(state, target, k) ?? solved;
  }
  const [c, m, y] = solved.inks;
  const limit = model.til / 100;
  const sum = c + m + y;
  const scale = sum > 0 && sum + k > limit ? Math.max(0, limit - k) / sum : 1;
  return [c * scale, m * scale, y * scale, k];
}

/** Raises a channel to the range of a press whose darkest black still reflects light. */
function overBlack(value: number, black: number): number {
  const least = decodeSrgb(black);
  return encodeSrgb(least + decodeSrgb(value) * (1 - least));
}

/** The inverse of `overBlack`: the darkest black of the press becomes 0. */
export function withoutBlack(value: number, black: number): number {
  const least = decodeSrgb(black);
  return unit(encodeSrgb((decodeSrgb(value) - least) / Math.max(1e-6, 1 - least)));
}

/** Returns the share of the maximum black ink for a given darkness. */
function blackInk(blackness: number, start: number): number {
  if (start >= 1) return 0;
  return start < 0 ? blackness : blackness * unit((blackness - start) / (1 - start));
}

const darkness = (target: Three, fitted: Three): number =>
  Math.max(0, target[0] - fitted[0]) +
  Math.max(0, target[1] - fitted[1]) +
  Math.max(0, target[2] - fitted[2]);

/** Returns the sRGB color of inks relative to the paper. Channels are from 0 to 1. */
export function pressCmykToRgb(press: string | PressModel, cmyk: ArrayLike<number>): Three {
  return inkReflectance(pressStateOf(press), cmyk);
}

/** Returns the inks that print a color, in percent. */
export function pressCmykOf(
  rgb: ArrayLike<number>,
  press: string | PressModel,
): { c: number; m: number; y: number; k: number } {
  const [c, m, y, k] = pressRgbToCmyk(pressStateOf(press), rgb).map(value => value * 100);
  return { c, m, y, k };
}
