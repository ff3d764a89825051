import type { Effect } from './node';

/** Effect parameters that are lengths, by effect type. */
const lengths = new Map<string, readonly string[]>([
  ['dropShadow', ['x', 'y', 'blur']],
  ['innerGlow', ['blur']],
  ['outerGlow', ['blur']],
  ['blur', ['radius']],
  ['feather', ['radius']],
  ['roundCorners', ['radius']],
]);

/** Effect parameters that count items per length, by effect type. */
const densities = new Map<string, readonly string[]>();

/** Declares effect parameters that are lengths in points, unless an effect is `relative`. */
export function declareEffectLengths(type: string, keys: readonly string[]): void {
  lengths.set(type, keys);
}

/**
 * Declares effect parameters that count items per length. Larger objects keep the number of items, but
 * further apart.
 */
export function declareEffectDensities(type: string, keys: readonly string[]): void {
  densities.set(type, keys);
}

/** Returns the effects of an object that is scaled by `factor`; the same list if nothing changes. */
export function scaledEffects<L extends readonly Effect[] | undefined>(effects: L, factor: number): L {
  if (factor === 1 || !effects?.some(effect => scaledFields(effect, factor).length)) return effects;
  return effects.map(effect => {
    const scaled = scaledFields(effect, factor);
    return scaled.length ? { ...effect, ...Object.fromEntries(scaled) } : effect;
  }) as readonly Effect[] as L;
}

function scaledFields(effect: Effect, factor: number): [key: string, value: number][] {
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
