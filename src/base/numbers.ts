import { countWhile } from './count-while';

/** `value` kept within `min` and `max`. */
export function clamp(value: number, min: number, max: number): number {
  return value < min ? min : value > max ? max : value;
}

/** What lies the fraction `t` of the way from `a` to `b`. */
export function lerp(a: number, b: number, t: number): number {
  return a + (b - a) * t;
}

/** `value` rounded to the given number of decimals, without a negative zero. */
export function roundTo(value: number, decimals: number): number {
  const factor = 10 ** decimals;
  return Math.round(value * factor) / factor + 0;
}

/** The same direction in degrees from 0 to below 360. */
export function wholeTurn(degrees: number): number {
  return (((degrees % 360) + 360) % 360) + 0;
}

/** Whether `value` is a number that is neither NaN nor infinite. */
export function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}

/** The index of the last of some rising numbers that isn't above `value`; 0 when all are. */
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

/** How many of some rising numbers are no larger than `limit`, which is the index of the first one beyond it. */
export function countUpTo(rising: ArrayLike<number>, limit: number): number {
  return countWhile(rising, value => value <= limit);
}
