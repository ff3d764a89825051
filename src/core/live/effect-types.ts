import { getOrMake } from '../../base/get-or-make';
import { clamp } from '../../base/numbers';
import { declareEffectDensities, declareEffectLengths } from '../document/effect-lengths';
import type { Effect } from '../document/node';
import { isBlendMode } from '../render/blend-modes';
import { BUILT_IN_EFFECTS } from './built-in-effects';

/** A type of live effect: its name, parameters and commands. How it is drawn is registered separately. */
export interface EffectType {
  label: string;
  /** Id of the command that opens its dialog or applies it. */
  command: string;
  /** All parameters with their defaults. The type of a default determines how stored values are checked. */
  defaults: Readonly<Record<string, unknown>>;
  /** Minimum and maximum of numbers. Others use `EFFECT_RANGES`. */
  ranges?: Readonly<Record<string, readonly [number, number]>>;
  enums?: Readonly<Record<string, readonly string[]>>;
  /** Parameters that are lengths. They grow when an object is scaled together with its effects. */
  lengths?: readonly string[];
  /** Parameters that count items per length. They shrink when lengths grow. */
  densities?: readonly string[];
  /** Completes a new record, for example with a random seed. */
  init?(effect: Effect): Effect;
  /** Additional checks, run last. `given` is the original record. */
  normalize?(clean: Effect, given: Effect): Effect;
  /** Returns the name of an effect in panels, menus and undo steps, if the label isn't specific enough. */
  describe?(effect: Effect): string;
  /** An object can have only one. A new one replaces it. */
  isOnly?: boolean;
  /** The type has no options, so its command applies it at once. */
  noDialog?: boolean;
}

export interface EffectDialogOptions {
  /** Initial values, instead of the last used ones. */
  params?: Readonly<Record<string, unknown>>;
  /** The effect to change. Without it, a new one is added to the selection. */
  edit?: EffectPlace;
}

/** The position of an effect: in the list of a node, or of an item of its appearance stack. */
export interface EffectPlace {
  id: string;
  index: number;
  item?: number | null;
}

/** Ranges of parameters that mean the same in most types. */
const EFFECT_RANGES: Readonly<Record<string, readonly [number, number]>> = {
  opacity: [0, 1],
  x: [-1000, 1000],
  y: [-1000, 1000],
  blur: [0, 1000],
  radius: [0, 1000],
};

/** The order of types in menus and panels, regardless of when they are registered. Other types follow. */
const LISTED_IN_ORDER = [
  ...Object.keys(BUILT_IN_EFFECTS),
  'hardMix',
  'softMix',
  'trap',
  'freeDistort',
  'puckerBloat',
  'roughen',
  'transform',
  'tweak',
  'twist',
  'zigzag',
  'offsetPath',
  'outlineObject',
  'outlineStroke',
  'convertShape',
  'warp',
  'scribble',
  'cropMarks',
  'pathfinder',
  'rasterize',
  'threeD',
  'gallery',
  'svgFilter',
  'ntscColors',
  'deinterlace',
  'mockupLighting',
];

const types = new Map<string, EffectType>(Object.entries(BUILT_IN_EFFECTS));

/** All effect types by name, in the order of menus and panels. */
export const EFFECT_TYPES: ReadonlyMap<string, EffectType> = types;

/** Adds or replaces a type. Call it while modules load, so that every installer finds all types. */
export function registerEffectType(name: string, type: EffectType): void {
  types.set(name, type);
  if (type.lengths) declareEffectLengths(name, type.lengths);
  if (type.densities) declareEffectDensities(name, type.densities);
  const listed = [...types].sort(([a], [b]) => turn(a) - turn(b));
  types.clear();
  for (const [key, value] of listed) types.set(key, value);
}

/** Returns a new effect, with defaults for missing parameters, or null for an unknown type. */
export function makeEffect(name: string, params: Readonly<Record<string, unknown>> = {}): Effect | null {
  const type = types.get(name);
  if (!type) return null;
  const effect: Effect = { ...type.defaults, ...params, type: name };
  return normalizeEffect(type.init?.(effect) ?? effect);
}

/**
 * Returns the effect with exactly the parameters of its type and only valid values. Null for an unknown type.
 */
export function normalizeEffect(effect: Effect | null | undefined): Effect | null {
  const type = effect && types.get(effect.type);
  if (!type) return null;
  const clean: Effect = { type: effect.type };
  for (const key of Object.keys(type.defaults)) clean[key] = soundValue(type, key, effect[key]);
  if (effect.hidden) clean.hidden = true;
  return type.normalize?.(clean, effect) ?? clean;
}

const known = new WeakMap<Effect, Effect>();

/** Like `normalizeEffect`, but cached for code that draws. */
export function soundParameters<P>(effect: Effect): P {
  const sound = getOrMake(known, effect, () => normalizeEffect(effect)!);
  return sound as P;
}

/** Returns the name of an effect as shown in lists. */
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
  // Copy the list, since a dialog may still change the one that it has passed.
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
