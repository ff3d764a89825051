import { decodeSrgb } from '../../base/srgb-curve';

const TO_LINEAR = Float64Array.from({ length: 256 }, (_, value) => decodeSrgb(value / 255));

/** Converts an 8-bit color to OKLab, in which distances match perceived differences. */
export function srgbToOklab(
  red: number,
  green: number,
  blue: number,
  into = new Float64Array(3),
): Float64Array {
  const [r, g, b] = [TO_LINEAR[red], TO_LINEAR[green], TO_LINEAR[blue]];
  const l = Math.cbrt(0.4122214708 * r + 0.5363325363 * g + 0.0514459929 * b);
  const m = Math.cbrt(0.2119034982 * r + 0.6806995451 * g + 0.1073969566 * b);
  const s = Math.cbrt(0.0883024619 * r + 0.2817188376 * g + 0.6299787005 * b);
  into[0] = 0.2104542553 * l + 0.793617785 * m - 0.0040720468 * s;
  into[1] = 1.9779984951 * l - 2.428592205 * m + 0.4505937099 * s;
  into[2] = 0.0259040371 * l + 0.7827717662 * m - 0.808675766 * s;
  return into;
}

export interface Rgb8 {
  r: number;
  g: number;
  b: number;
}

export function oklabOf({ r, g, b }: Rgb8): number[] {
  return [...srgbToOklab(Math.round(r), Math.round(g), Math.round(b))];
}

/** Returns how different two colors look, which are given in OKLab. */
export function colorDistance(a: ArrayLike<number>, b: ArrayLike<number>): number {
  return Math.hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}

export function luma709(r: number, g: number, b: number): number {
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
}
