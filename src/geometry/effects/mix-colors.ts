import { clamp } from '../../base/numbers';
import { decodeSrgb } from '../../base/srgb-curve';
import type { Cmyk, ColorFields, Paint } from '../../core/document/paint-types';
import { colorOfInks } from '../../engines/paint/chosen-color';
import { hexToRgb, type Rgb, rgbToHex } from '../../engines/paint/color';
import { mixInks } from '../../engines/paint/mix-inks';
import { inksOf } from '../../engines/paint/named-inks';

/** Returns the color of a solid paint, or null for other paints. */
export function solidHex(paint: Paint | null | undefined): string | null {
  const color = paint?.type === 'solid' ? paint.color : '';
  return /^#[0-9a-f]{6}$/i.test(color) ? color.toLowerCase() : null;
}

/**
 * Mixes colors like overprinted inks: the maximum of each ink if all have CMYK values, otherwise the minimum
 * of each RGB channel.
 */
export function hardMixColor(colors: readonly ColorFields[]): ColorFields {
  const inks = colors.some(({ cmyk }) => cmyk) ? colors.flatMap(each => inksOf(each) ?? []) : [];
  if (inks.length === colors.length) {
    const most = (key: keyof Cmyk) => Math.max(...inks.map(each => each[key]));
    return colorOfInks({ c: most('c'), m: most('m'), y: most('y'), k: most('k') });
  }
  return {
    color: mixChannels(
      colors.map(({ color }) => hexToRgb(color)),
      values => Math.min(...values),
    ),
  };
}

/** Mixes the bottom color with each of the others in turn, by a rate from 0 to 1. */
export function softMixColor(colors: readonly ColorFields[], rate: number): ColorFields {
  return colors.reduce((mixed, color) => mixInks(mixed, color, clamp(rate, 0, 1)));
}

/** Returns the perceived lightness of a color, from 0 to 1. */
export function relativeLuminance(color: string): number {
  const { r, g, b } = hexToRgb(color);
  const [red, green, blue] = [r, g, b].map(value => decodeSrgb(value / 255));
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function mixChannels(colors: readonly Rgb[], mix: (values: number[]) => number): string {
  const channel = (key: keyof Rgb) => mix(colors.map(color => color[key]));
  return rgbToHex({ r: channel('r'), g: channel('g'), b: channel('b') });
}
