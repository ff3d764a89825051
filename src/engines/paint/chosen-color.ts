import { clamp } from '../../base/numbers';
import type { Cmyk, ColorFields } from '../../core/document/paint-types';
import { colorConverter, rgbToHex } from './color';

/**
 * A color as controls, paints, stops, and swatches store it. Colors mixed from inks include these, since
 * converting the screen color back would give other inks.
 */
export type ChosenColor = Pick<ColorFields, 'color' | 'mode' | 'cmyk'>;

/** A color with its linked swatch, if any. Spot inks only exist as swatches. */
export type LinkedColor = Omit<ColorFields, 'opacity'>;

/** Returns the color of a paint or stop without its other fields. */
export function chosenColor({ color, cmyk }: ChosenColor): ChosenColor {
  return cmyk ? { color, mode: 'cmyk', cmyk } : { color };
}

/** Returns the color with its linked swatch, if any. */
export function linkedColor(color: ColorFields): LinkedColor {
  const { swatchId, tint } = color;
  const link = swatchId && { swatchId, ...(tint !== undefined && { tint }) };
  return { ...chosenColor(color), ...link };
}

/** Returns a key that is equal for colors that look and print alike. */
export function colorKey({ color, cmyk }: ChosenColor): string {
  const hex = color.toLowerCase();
  return cmyk ? [hex, cmyk.c, cmyk.m, cmyk.y, cmyk.k].join() : hex;
}

/** Creates a color from inks, rounded to whole percent. */
export function colorOfInks(inks: Cmyk): ChosenColor {
  const cmyk = mapInks(inks, value => Math.round(clamp(value, 0, 100)));
  return { color: hexOfInks(cmyk), mode: 'cmyk', cmyk };
}

/** Returns the screen color of inks. */
export function hexOfInks(inks: Cmyk): string {
  return isFullBlack(inks) ? '#000000' : rgbToHex(colorConverter.toRgb(inks));
}

/**
 * Whether a color is 100% black ink alone. It is always shown as #000000, not as the press's dark gray.
 * Otherwise laser cutters and selecting by color would treat the two blacks as different.
 */
export function isFullBlack(inks: Cmyk): boolean {
  return isBlackInk(inks) && inks.k === 100;
}

/** Creates a color of black ink alone, from 0 to 100. 0 is white. */
export function colorOfBlack(k: number): ChosenColor {
  return k < 0.5 ? { color: '#ffffff' } : colorOfInks({ c: 0, m: 0, y: 0, k });
}

/**
 * Creates a gray with a brightness from 0 to 255. In documents for print, it is black ink that looks the
 * same.
 */
export function grayOf(light: number): ChosenColor {
  return colorConverter.isForPress?.()
    ? blackAsLight(light)
    : { color: rgbToHex({ r: light, g: light, b: light }) };
}

/** Creates black ink that looks like a brightness, whatever document is active. */
export function blackAsLight(light: number): ChosenColor {
  let [least, most] = [0, 100];
  while (most - least > 0.25) {
    const k = (least + most) / 2;
    if (colorConverter.toRgb({ c: 0, m: 0, y: 0, k }).g > light) least = k;
    else most = k;
  }
  return colorOfBlack(most);
}

/** Whether a color is printed with black ink alone. */
export function isBlackInk(cmyk: Cmyk | undefined): cmyk is Cmyk {
  return !!cmyk && !(cmyk.c || cmyk.m || cmyk.y);
}

export function mapInks({ c, m, y, k }: Cmyk, change: (value: number) => number): Cmyk {
  return { c: change(c), m: change(m), y: change(y), k: change(k) };
}
