/*
 * Mixes two colors whose channels aren't multiplied by their alpha. The mode is looked up first
 * among functions that treat each channel alone, then among those that need all three, and
 * otherwise the source color is taken as it is. The blended color is then weighted by both alphas.
 * Nothing is stored between calls, and the inputs stay unchanged.
 */
import type { BlendMode } from '../../core/document/node';

/** Red, green, and blue from 0 to 1. */
export type Rgb = readonly [number, number, number];

export interface Color {
  rgb: Rgb;
  alpha: number;
}

/** Composites one color over another, as in the W3C's Compositing and Blending. Unknown modes are normal. */
export function compositeColor(backdrop: Color, source: Color, mode: BlendMode = 'normal'): Color {
  // Also keeps the division below from being 0 / 0 when both colors are fully transparent.
  if (source.alpha <= 0) return backdrop;
  const alpha = source.alpha + backdrop.alpha * (1 - source.alpha);
  const blended = backdrop.alpha > 0 ? blend(backdrop.rgb, source.rgb, mode) : source.rgb;
  const rgb = map(i => {
    const over = (1 - backdrop.alpha) * source.rgb[i] + backdrop.alpha * blended[i];
    // The sum is weighted by alpha, so dividing restores the plain channel. In normal mode, 1 over
    // 0, both with alpha 0.5, gives 0.5 / 0.75, about 0.667.
    return (source.alpha * over + (1 - source.alpha) * backdrop.alpha * backdrop.rgb[i]) / alpha;
  });
  return { rgb, alpha };
}

function blend(below: Rgb, above: Rgb, mode: BlendMode): Rgb {
  const separable = CHANNEL_BLENDS[mode];
  if (separable) return map(i => separable(below[i], above[i]));
  return COLOR_BLENDS[mode]?.(below, above) ?? above;
}

const multiply = (b: number, s: number) => b * s;
const screen = (b: number, s: number) => b + s - b * s;
const hardLight = (b: number, s: number) => (s <= 0.5 ? multiply(b, 2 * s) : screen(b, 2 * s - 1));

/** Blend functions for single channels, from backdrop and source. */
export const CHANNEL_BLENDS: { [M in BlendMode]?: (b: number, s: number) => number } = {
  multiply,
  screen,
  hardLight,
  overlay: (b, s) => hardLight(s, b),
  darken: Math.min,
  lighten: Math.max,
  // The backdrop is tested first, so 0 stays 0 even where s is 1 and the quotient would be 0 / 0.
  colorDodge: (b, s) => (b <= 0 ? 0 : s >= 1 ? 1 : Math.min(1, b / (1 - s))),
  colorBurn: (b, s) => (b >= 1 ? 1 : s <= 0 ? 0 : 1 - Math.min(1, (1 - b) / s)),
  softLight: (b, s) => {
    if (s <= 0.5) return b - (1 - 2 * s) * b * (1 - b);
    // Both formulas give 0.5 at b = 0.25, so there is no jump between them.
    const lit = b <= 0.25 ? ((16 * b - 12) * b + 4) * b : Math.sqrt(b);
    return b + (2 * s - 1) * (lit - b);
  },
  difference: (b, s) => Math.abs(b - s),
  exclusion: (b, s) => b + s - 2 * b * s,
};

/** Blend modes that combine hue, saturation, and luminosity of backdrop and source. */
const COLOR_BLENDS: { [M in BlendMode]?: (b: Rgb, s: Rgb) => Rgb } = {
  // Luminosity comes last because changing the saturation shifts it.
  hue: (b, s) => withLuminosity(withSaturation(s, saturation(b)), luminosity(b)),
  saturation: (b, s) => withLuminosity(withSaturation(b, saturation(s)), luminosity(b)),
  color: (b, s) => withLuminosity(s, luminosity(b)),
  luminosity: (b, s) => withLuminosity(b, luminosity(s)),
};

function luminosity([r, g, b]: Rgb): number {
  return 0.3 * r + 0.59 * g + 0.11 * b;
}

function saturation(rgb: Rgb): number {
  return Math.max(...rgb) - Math.min(...rgb);
}

function withSaturation(rgb: Rgb, wanted: number): Rgb {
  const least = Math.min(...rgb);
  const range = saturation(rgb);
  // Grays have no range to stretch and become black, which withLuminosity then lifts to a gray.
  return map(i => (range > 0 ? ((rgb[i] - least) * wanted) / range : 0));
}

function withLuminosity(rgb: Rgb, wanted: number): Rgb {
  const difference = wanted - luminosity(rgb);
  const moved = map(i => rgb[i] + difference);
  const light = luminosity(moved);
  const [least, most] = [Math.min(...moved), Math.max(...moved)];
  // Moves colors outside the valid range toward the gray of the same luminosity.
  return map(i => {
    let value = moved[i];
    if (least < 0) value = light + ((value - light) * light) / (light - least);
    // Blue [0, 0, 1] with a wanted luminosity of 0.5 moves to [0.39, 0.39, 1.39], and ends here at
    // about [0.438, 0.438, 1].
    if (most > 1) value = light + ((value - light) * (1 - light)) / (most - light);
    return value;
  });
}

function map(channel: (index: 0 | 1 | 2) => number): Rgb {
  return [channel(0), channel(1), channel(2)];
}
