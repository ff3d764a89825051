/**
 * What the paper and every combination of solid inks look like in sRGB, 0 to 1. The bits of a place say which inks are
 * printed, cyan being the lowest and black the highest; each has three numbers.
 */
export type Overprints = ArrayLike<number>;

/** How many combinations four inks have. */
export const COMBINATIONS = 16;

export function overprintsOf(look: (inks: readonly number[]) => ArrayLike<number>): Float64Array {
  const colors = new Float64Array(3 * COMBINATIONS);
  for (let place = 0; place < COMBINATIONS; place++) {
    const rgb = look([place & 1, (place >> 1) & 1, (place >> 2) & 1, place >> 3]);
    for (let t = 0; t < 3; t++) colors[3 * place + t] = rgb[t];
  }
  return colors;
}

/** Inks that take away one channel each, and black. */
export const IDEAL_OVERPRINTS = overprintsOf(([c, m, y, k]) => [c, m, y].map(ink => (ink || k ? 0 : 1)));

const corners = new Float64Array(3 * COMBINATIONS);

/**
 * Fills `out` with the sRGB colour of dots that cover these shares of the paper, 0 to 1. Dots lie on each other by chance.
 * Light spreads in the paper and meets them twice, so that tints are darker than the light of dots and paper added up:
 * halfway between these colours as sRGB numbers them, as measured prints show.
 */
export function printDots(overprints: Overprints, areas: ArrayLike<number>, out: number[]): void {
  for (let i = 0; i < corners.length; i++) corners[i] = overprints[i];
  for (let ink = 3, size = 24; ink >= 0; ink--, size /= 2)
    for (let i = 0; i < size; i++) corners[i] += areas[ink] * (corners[i + size] - corners[i]);
  for (let t = 0; t < 3; t++) out[t] = corners[t];
}
