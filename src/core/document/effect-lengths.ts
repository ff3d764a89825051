import type { Effect } from './node';

/** Which parameters of effects are lengths, by their types. */
const lengths = new Map<string, readonly string[]>([
  ['dropShadow', ['x', 'y', 'blur']],
  ['innerGlow', ['blur']],
  ['outerGlow', ['blur']],
  ['blur', ['radius']],
  ['feather', ['radius']],
  ['roundCorners', ['radius']],
]);

/** Which parameters tell how many of something there are on a length. */
const densities = new Map<string, readonly string[]>();

/** Tells which parameters of a type of effects are lengths in points, unless the effect says that it is `relative`. */
export function declareEffectLengths(type: string, keys: readonly string[]): void {
  lengths.set(type, keys);
}

/** Tells which parameters count something on a length: on a larger object there are as many, but further apart. */
export function declareEffectDensities(type: string, keys: readonly string[]): void {
  densities.set(type, keys);
}

/** Effects as an object has them that is `factor` times as large; the same list where nothing in it is a length. */
export function scaledEffects<L extends readonly Effect[] | undefined>(effects: L, factor: number): L {
  if (factor === 1 || !effects?.some(effect => scaledFields(effect, factor).length)) return effects;
  return effects.map(effect => {
    const scaled = scaledFields(effect, factor);
    return scaled.length ? { ...effect, ...Object.fromEntries(scaled) } : effect;
  }) as readonly Effect[] as L;
}

function scaledFields(effect: Effect | null | undefined, factor: number): [key: string, value: number][] {
  if (!effect) return [];
  const times = (keys: readonly string[] | undefined, by: number) =>
    (keys ?? []).flatMap((key): [string, number][] => {
      const value = effect[key];
      return typeof value === 'number' ? [[key, value * by]] : [];
    });
  return [
    ...(effect.relative === true ? [] : times(lengths.get(effect.type), factor)),
    ...times(densities.get(effect.type), 1 / (factor || 1)),
  ];
}
