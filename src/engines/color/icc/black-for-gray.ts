import { decodeSrgb } from '../../../base/srgb-curve';
import type { PixelConverter } from '../../paint/color';

/** The number of black amounts that are sampled. Values in between are interpolated. */
const AMOUNTS = 64;

/**
 * Returns the black plate's brightness for each shade of gray, both as bytes, so that black ink alone matches
 * the shade. A press prints 50% black darker or lighter than a screen's middle gray. Since pure black ink is
 * lighter than black, all shades are raised slightly, and none are lost.
 */
export function blackForGray(toRgb: PixelConverter['toRgb']): Uint8Array {
  const lights = Array.from({ length: AMOUNTS + 1 }, (_, i) => {
    const { r, g, b } = toRgb({ c: 0, m: 0, y: 0, k: (100 * i) / AMOUNTS });
    return 0.2126 * decodeSrgb(r / 255) + 0.7152 * decodeSrgb(g / 255) + 0.0722 * decodeSrgb(b / 255);
  });
  const [paper, darkest] = [lights[0], lights[AMOUNTS]];
  let i = AMOUNTS;
  return Uint8Array.from({ length: 256 }, (_, gray) => {
    const light = darkest + decodeSrgb(gray / 255) * (paper - darkest);
    while (i > 1 && lights[i - 1] < light) i--;
    const step = lights[i - 1] - lights[i];
    const amount = i - (step > 0 ? Math.min(1, (light - lights[i]) / step) : 0);
    return Math.round(255 * (1 - amount / AMOUNTS));
  });
}
