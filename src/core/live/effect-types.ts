import { clamp } from '../../base/numbers';
import { declareEffectDensities, declareEffectLengths } from '../document/effect-lengths';
import type { Effect } from '../document/node';
import { isBlendMode } from '../render/blend-modes';
import { BUILT_IN_EFFECTS } from './built-in-effects';

/** A type of live effect: its name, its parameters and how people meet it. What it draws is registered by itself. */
export interface EffectType {
  label: string;
  /** Id of the command that opens its dialog or applies it. */
  command: string;
  /** Every parameter; the kind of the value decides how stored ones are checked. */
  defaults: Readonly<Record<string, unknown>>;
  /** Least and greatest values of numbers; `EFFECT_RANGES` holds for those that are not named. */
  ranges?: Readonly<Record<string, readonly [number, number]>>;
  enums?: Readonly<Record<string, readonly string[]>>;
  /** The parameters that are lengths, and grow with an object whose effects are scaled. */
  lengths?: readonly string[];
  /** The parameters that count something on a length, and become less there. */
  densities?: readonly string[];
  /** Completes a new record, for instance with a seed of its own. */
  init?(effect: Effect): Effect;
  /** The type's own checks, run last; `given` is the record as it came. */
  normalize?(clean: Effect, given: Effect): Effect;
  /** What panels, menus and undo steps call a record, where the label doesn't say enough. */
  describe?(effect: Effect): string;
  /** An object has at most one: another takes its place. */
  isOnly?: boolean;
  /** The type has no options: its command applies it at once. */
  noDialog?: boolean;
}

export interface EffectDialogOptions {
  /** Values to start from instead of those used last. */
  params?: Readonly<Record<string, unknown>>;
  /** The effect to change; without it a new one is added to the selection. */
  edit?: EffectPlace;
}

/** Where an effect stands: in the list of a node, or in that of one item of its appearance stack. */
export interface EffectPlace {
  id: string;
  index: number;
  item?: number | null;
}

/** The ranges of parameters that mean the same in most types. */
const EFFECT_RANGES: Readonly<Record<string, readonly [number, number]>> = {
  opacity: [0, 1],
  x: [-1000, 1000],
  y: [-1000, 1000],
  blur: [0, 1000],
  radius: [0, 1000],
};

/**
 * The order in which types are listed in menus and panels, whichever feature brings them first. Types not named here
 * follow.
 */
const LISTED_IN_ORDER = [
  ...Object.keys(BUILT_IN_EFFECTS),
  ...['hardMix', 'softMix', 'trap'],
  ...['freeDistort', 'puckerBloat', 'roughen', 'transform', 'tweak', 'twist', 'zigzag'],
  ...['offsetPath', 'outlineObject', 'outlineStroke', 'convertShape', 'warp', 'scribble', 'cropMarks'],
  ...['pathfinder', 'rasterize', 'threeD', 'gallery', 'svgFilter', 'ntscColors', 'deinterlace'],
  'mockupLighting',
];

const types = new Map<string, EffectType>(Object.entries(BUILT_IN_EFFECTS));

/** All types of effects by name, in the order in which they are listed. */
export const EFFECT_TYPES: ReadonlyMap<string, EffectType> = types;

/** Adds a type, or replaces one. To be called while modules load, so that every installer finds all of them. */
export function registerEffectType(name: string, type: EffectType): void {
  types.set(name, type);
  if (type.lengths) declareEffectLengths(name, type.lengths);
  if (type.densities) declareEffectDensities(name, type.densities);
  const listed = [...types].sort(([a], [b]) => turn(a) - turn(b));
  types.clear();
  for (const [key, value] of listed) types.set(key, value);
}

/** A new effect with the type's defaults where `params` says nothing; null for an unknown type. */
export function makeEffect(name: string, params: Readonly<Record<string, unknown>> = {}): Effect | null {
  const type = types.get(name);
  if (!type) return null;
  const effect: Effect = { ...type.defaults, ...params, type: name };
  return normalizeEffect(type.init?.(effect) ?? effect);
}

/** The record with exactly its type's parameters, each of them sound; null for an unknown type. */
export function normalizeEffect(effect: Effect | null | undefined): Effect | null {
  const type = effect && types.get(effect.type);
  if (!type) return null;
  const clean: Effect = { type: effect.type };
  for (const key of Object.keys(type.defaults)) clean[key] = soundValue(type, key, effect[key]);
  if (effect.hidden) clean.hidden = true;
  return type.normalize?.(clean, effect) ?? clean;
}

const known = new WeakMap<Effect, Effect>();

/** The same for code that draws, which asks again and again. */
export function soundParameters<P>(effect: Effect): P {
  let sound = known.get(effect);
  if (!sound) known.set(effect, (sound = normalizeEffect(effect)!));
  return sound as P;
}

/** What people read where an effect is listed. */
export function describeEffect(effect: Effect): string {
  const type = types.get(effect.type);
  return type?.describe?.(effect) || type?.label || effect.type;
}

function soundValue(type: EffectType, key: string, given: unknown): unknown {
  const standard = type.defaults[key];
  const value = given ?? standard;
  if (typeof standard === 'number') {
    const number = Number(value);
    const range = type.ranges?.[key] ?? EFFECT_RANGES[key];
    const sound = Number.isFinite(number) ? number : standard;
    return range ? clamp(sound, ...range) : sound;
  }
  const allowed = type.enums?.[key];
  if (allowed) return allowed.includes(value as string) ? value : standard;
  if (typeof standard === 'boolean') return !!value;
  // A dialog may go on changing the list that it has handed over.
  if (Array.isArray(standard)) return structuredClone(Array.isArray(value) ? value : standard);
  if (key === 'color') return /^#[0-9a-f]{6}$/i.test(String(value)) ? String(value).toLowerCase() : standard;
  if (key === 'mode') return isBlendMode(value) ? value : standard;
  if (key === 'source') return value === 'center' ? 'center' : 'edge';
  return value;
}

function turn(name: string): number {
  const place = LISTED_IN_ORDER.indexOf(name);
  return place < 0 ? LISTED_IN_ORDER.length : place;
}
