/**
 * How much of a pixel is mixed as light, by how dark the plate of light is there. Even the faintest glow counts, or else
 * the inks would change where it ends; yet it fades in.
 */
export const shareOfLight = (paper: number): number => 1 - (paper / 255) ** 32;

const SHARES = Float32Array.from({ length: 256 }, (_, paper) => shareOfLight(paper));

/**
 * Lays what a conversion of the whole artwork gives over the amounts of inks, wherever something is mixed as light. Both
 * have as many samples for each pixel of `plate`, whose pixels have four.
 */
export function mixLight(
  amounts: Uint8Array | Uint8ClampedArray,
  converted: ArrayLike<number>,
  plate: Uint8ClampedArray,
): void {
  const channels = amounts.length / (plate.length / 4);
  for (let i = 0, at = 0; i < plate.length; i += 4, at += channels) {
    if (plate[i] === 255) continue;
    const share = SHARES[plate[i]];
    for (let k = 0; k < channels; k++)
      amounts[at + k] = Math.round(amounts[at + k] * (1 - share) + converted[at + k] * share);
  }
}

/** Turns that plate, in place, into how much of each pixel is mixed so, as its opacity. */
export function lightAsOpacity(plate: Uint8ClampedArray): void {
  for (let i = 0; i < plate.length; i += 4) plate[i + 3] = 255 * SHARES[plate[i]];
}
