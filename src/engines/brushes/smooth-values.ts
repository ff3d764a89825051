import { clamp } from '../../base/numbers';

/**
 * Returns the value at a position. Positions before the first and after the last sample return their values.
 */
export type ValueAt = (place: number) => number;

/**
 * Returns a smooth curve through samples with ascending positions. It never overshoots them (monotone cubic
 * interpolation by Fritsch and Carlson, 1980).
 */
export function smoothValues(places: readonly number[], values: readonly number[]): ValueAt {
  const last = places.length - 1;
  if (last < 1) return () => values[0];
  const slopes = slopesOf(places, values);
  return place => {
    let i = 0;
    while (i < last - 1 && place > places[i + 1]) i++;
    const length = places[i + 1] - places[i];
    const u = clamp((place - places[i]) / length, 0, 1);
    const v = 1 - u;
    const from = (1 + 2 * u) * values[i] + u * slopes[i] * length;
    const to = (1 + 2 * v) * values[i + 1] - v * slopes[i + 1] * length;
    return v * v * from + u * u * to;
  };
}

function slopesOf(places: readonly number[], values: readonly number[]): number[] {
  const secants = values.slice(1).map((value, i) => (value - values[i]) / (places[i + 1] - places[i]));
  const slopes = values.map((_, i) => {
    const [before = secants[i], after = before] = [secants[i - 1], secants[i]];
    return before * after <= 0 ? 0 : (before + after) / 2;
  });
  secants.forEach((secant, i) => {
    if (secant === 0) {
      slopes[i] = slopes[i + 1] = 0;
      return;
    }
    const steepness = Math.hypot(slopes[i], slopes[i + 1]) / Math.abs(secant);
    if (steepness <= 3) return;
    slopes[i] *= 3 / steepness;
    slopes[i + 1] *= 3 / steepness;
  });
  return slopes;
}
