import { randomSeed } from '../../base/random';
import type { Effect } from '../../core/document/node';

/*
 * Documents only store a seed, so these functions must never change. Otherwise, all roughened outlines and
 * scribbles in existing documents would look different.
 */

/**
 * Returns a pseudorandom number from -1 to 1 (exclusive). The same arguments always return the same number.
 */
export function hashNoise(a: number, b: number, c: number, d?: number): number {
  let h = stir(stir(stir(2166136261, a), b), c);
  if (d !== undefined) h = stir(h, d);
  h = Math.imul(h ^ (h >>> 16), 73244475);
  return ((h ^ (h >>> 16)) >>> 0) / 2147483648 - 1;
}

/** Adds a random seed to an effect that has none. */
export function withEffectSeed(effect: Effect): Effect {
  const seed = Number(effect.seed);
  return Number.isFinite(seed) && seed !== 0 ? effect : { ...effect, seed: randomSeed() };
}

function stir(hash: number, value: number): number {
  let h = Math.imul(hash ^ value, 16777619);
  h = Math.imul(h ^ (h >>> 15), 739982445);
  return h ^ (h >>> 12);
}
