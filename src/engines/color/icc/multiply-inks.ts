/** Plates in gray, the darker the more ink, four samples a pixel. */
interface MultipliedPixels {
  /** The plate without the ink beneath artwork that multiplies. */
  bare: Uint8ClampedArray;
  /** How much that artwork covers. */
  cover: Uint8ClampedArray;
}

/**
 * Takes from the plate of black, in place, what shadows on it print once more over converted colours. These have `black`, 0
 * to 255, on the pixel that begins at a sample, and `bare` of it where white takes the place of what lies in shadow: what
 * covers a shadow has as much of it in both, and its soft edge gets no light line.
 */
export function multiplyShadows(
  plate: Uint8ClampedArray,
  black: (at: number) => number,
  bare: (at: number) => number,
): void {
  for (let i = 0; i < plate.length; i += 4) {
    const beneath = black(i) - bare(i);
    if (beneath > 0) plate[i] += Math.min(beneath, (black(i) * (255 - plate[i])) / 255);
  }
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
