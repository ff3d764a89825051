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

/** Tells which parameters of a type of effects are lengths in points, unless the effect says that it is `relative`. */
export function declareEffectLengths(type: string, keys: readonly string[]): void {
  lengths.set(type, keys);
}

/** Effects as an object has them that is `factor` times as large; the same list where nothing in it is a length. */
export function scaledEffects<L extends readonly Effect[] | undefined>(effects: L, factor: number): L {
  if (factor === 1 || !effects?.some(effect => lengthsOf(effect).length)) return effects;
  return effects.map(effect => {
    const scaled = lengthsOf(effect).map(key => [key, (effect[key] as number) * factor]);
    return scaled.length ? { ...effect, ...Object.fromEntries(scaled) } : effect;
  }) as readonly Effect[] as L;
}

function lengthsOf(effect: Effect | null | undefined): string[] {
  if (!effect || effect.relative === true) return [];
  return (lengths.get(effect.type) ?? []).filter(key => typeof effect[key] === 'number');
}
