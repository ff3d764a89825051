/**
 * The colors of paper and of all combinations of solid inks, as sRGB values from 0 to 1. The index is a bit
 * mask of the printed inks, from cyan (lowest bit) to black (highest), times three.
 */
export type Overprints = ArrayLike<number>;

/** The number of combinations of four inks. */
export const COMBINATIONS = 16;

export function overprintsOf(look: (inks: readonly number[]) => ArrayLike<number>): Float64Array {
  const colors = new Float64Array(3 * COMBINATIONS);
  for (let place = 0; place < COMBINATIONS; place++) {
    const rgb = look([place & 1, (place >> 1) & 1, (place >> 2) & 1, place >> 3]);
    for (let t = 0; t < 3; t++) colors[3 * place + t] = rgb[t];
  }
  return colors;
}

/** Ideal inks, which absorb one channel each, and black. */
export const IDEAL_OVERPRINTS = overprintsOf(([c, m, y, k]) => [c, m, y].map(ink => (ink || k ? 0 : 1)));

const corners = new Float64Array(3 * COMBINATIONS);

/**
 * Computes the sRGB color of halftone dots that cover the given shares of the paper, and writes it to `out`.
 * Dots are assumed to overlap randomly. Mixing encoded sRGB values instead of linear light matches measured
 * prints, which are darker since light spreads within the paper.
 */
export function printDots(overprints: Overprints, areas: ArrayLike<number>, out: number[]): void {
  for (let i = 0; i < corners.length; i++) corners[i] = overprints[i];
  for (let ink = 3, size = 24; ink >= 0; ink--, size /= 2)
    for (let i = 0; i < size; i++) corners[i] += areas[ink] * (corners[i + size] - corners[i]);
  for (let t = 0; t < 3; t++) out[t] = corners[t];
}
