import { countWhile } from './count-while';

/** Limits `value` to the range from `min` to `max`. */
export function clamp(value: number, min: number, max: number): number {
  return value < min ? min : value > max ? max : value;
}

/** Interpolates between `a` and `b`; `t` is the fraction of the way. */
export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t;
}

/** Rounds `value` to the given number of decimals. Never returns negative zero. */
export function roundTo(value: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor + 0;
}

/** Returns the same direction in degrees, in [0, 360). */
export function wholeTurn(degrees: number): number {
  return (((degrees % 360) + 360) % 360) + 0;
}

/** Whether `value` is a number that is neither NaN nor infinite. */
export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

/**
 * Returns the index of the last number that isn't above `value`; 0 if all are. The numbers must be in
 * ascending order.
 */
export function lowerIndex(rising: ArrayLike<number>, value: number): number {
  let low = 0;
  let high = rising.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (rising[middle] <= value) low = middle;
    else high = middle - 1;
  }
  return low;
}

/** Returns how many numbers don't exceed `limit`. The numbers must be in ascending order. */
export function countUpTo(rising: ArrayLike<number>, limit: number): number {
  return countWhile(rising, value => value <= limit);
}
