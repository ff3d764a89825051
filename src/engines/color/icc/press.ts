/** How colours are printed where each plate is made by itself. Transforms to inks are such. */
export interface Press {
  /** The inks of a colour that names none: cyan, magenta, yellow and black, from 0 to 1. */
  convert(rgb: ArrayLike<number>): ArrayLike<number>;
  /** The same for pixels; may write into `out`. */
  fast?(rgb: ArrayLike<number>, out?: number[]): ArrayLike<number>;
  /** What is printed for inks that the document names; absent means just these. */
  numbers?: { convert(inks: ArrayLike<number>): ArrayLike<number> } | null;
}

/** Turns the colours of pixels, in place, into how much of one ink they have: the more, the darker. */
export function showInk(pixels: Uint8ClampedArray, press: Press, ink: number): void {
  const convert = press.fast ?? press.convert;
  const rgb = [0, 0, 0];
  const inks = [0, 0, 0, 0];
  let [last, gray] = [-1, 0];
  for (let i = 0; i < pixels.length; i += 4) {
    if (!pixels[i + 3]) continue;
    const color = (pixels[i] << 16) | (pixels[i + 1] << 8) | pixels[i + 2];
    // Most pixels are as their neighbours are.
    if (color !== last) {
      for (let k = 0; k < 3; k++) rgb[k] = pixels[i + k] / 255;
      gray = Math.round((1 - convert(rgb, inks)[ink]) * 255);
      last = color;
    }
    pixels[i] = pixels[i + 1] = pixels[i + 2] = gray;
  }
}
