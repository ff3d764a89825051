import { clamp } from '../../base/numbers';
import type { Paint } from '../../core/document/paint-types';
import { hexToRgb, type Rgb, rgbToHex } from '../../paint/model/color';

/** The colour of a plain solid paint; null for all others. */
export function solidHex(paint: Paint | null | undefined): string | null {
  const color = paint?.type === 'solid' ? paint.color : '';
  return /^#[0-9a-f]{6}$/i.test(color) ? color.toLowerCase() : null;
}

/** What inks make of each other: the least of each channel. */
export function hardMixColor(colors: readonly string[]): string {
  return mixChannels(colors.map(hexToRgb), values => Math.min(...values));
}

/** The lowest colour, drawn towards each of the others in turn by a rate from 0 to 1. */
export function softMixColor(colors: readonly string[], rate: number): string {
  const share = clamp(rate, 0, 1);
  return mixChannels(colors.map(hexToRgb), values =>
    Math.round(values.reduce((mixed, value) => mixed + (value - mixed) * share)),
  );
}

/** The colour in a tint from 0, which is white, to 1. */
export function tintColor(color: string, tint: number): string {
  const share = clamp(tint, 0, 1);
  return mixChannels([hexToRgb(color)], ([value]) => Math.round(255 + (value - 255) * share));
}

/** How light a colour looks, from 0 to 1. */
export function relativeLuminance(color: string): number {
  const { r, g, b } = hexToRgb(color);
  const [red, green, blue] = [r, g, b].map(value => {
    const share = value / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function mixChannels(colors: readonly Rgb[], mix: (values: number[]) => number): string {
  const channel = (key: keyof Rgb) => mix(colors.map(color => color[key]));
  return rgbToHex({ r: channel('r'), g: channel('g'), b: channel('b') });
}
