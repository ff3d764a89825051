import type { Effect } from '../../core/document/node';

/*
 * Stored drawings hold only a seed, so these numbers must never change: with others, every roughened outline and
 * every hatching of existing documents would look different.
 */

/** A number from -1 up to 1 for some integers, always the same for the same ones in the same order. */
export function hashNoise(a: number, b: number, c: number, d?: number): number {
  let h = stir(stir(stir(2166136261, a), b), c);
  if (d !== undefined) h = stir(h, d);
  h = Math.imul(h ^ (h >>> 16), 73244475);
  return ((h ^ (h >>> 16)) >>> 0) / 2147483648 - 1;
}

/** A seed for a new effect. */
export function randomSeed(): number {
  return Math.floor(Math.random() * 2147483647);
}

/** Gives a new effect a seed of its own, unless it has one. */
export function withEffectSeed(effect: Effect): Effect {
  const seed = Number(effect.seed);
  return Number.isFinite(seed) && seed !== 0 ? effect : { ...effect, seed: randomSeed() };
}

function stir(hash: number, value: number): number {
  let h = Math.imul(hash ^ value, 16777619);
  h = Math.imul(h ^ (h >>> 15), 739982445);
  return h ^ (h >>> 12);
}
