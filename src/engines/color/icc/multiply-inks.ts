/** Plates in gray, the darker the more ink, four samples a pixel. */
interface MultipliedPixels {
  /** The plate without the ink beneath artwork that multiplies. */
  bare: Uint8ClampedArray;
  /** How much that artwork covers. */
  cover: Uint8ClampedArray;
}

/**
 * Takes from a plate, in place, the ink that converted colours which multiply print once more: then both can be added.
 * `printed` tells how much of the ink, 0 to 255, these colours alone print on the pixel that begins at a sample. Only what
 * truly lies beneath them counts: where objects merely share an edge, their inks are added whole, and no light line is left.
 */
export function multiplyInks(
  plate: Uint8ClampedArray,
  { bare, cover }: MultipliedPixels,
  printed: (at: number) => number,
): void {
  for (let i = 0; i < plate.length; i += 4) {
    const beneath = bare[i] - plate[i];
    if (beneath <= 0 || cover[i] === 255) continue;
    plate[i] += beneath * Math.min(1, printed(i) / (255 - cover[i]));
  }
}
