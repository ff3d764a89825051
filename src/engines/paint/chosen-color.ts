import { clamp } from '../../base/numbers';
import type { Cmyk, ColorFields } from '../../core/document/paint-types';
import { colorConverter, rgbToHex } from './color';

/**
 * A colour as controls hand it on and paints, stops and swatches keep it: one that was mixed of inks has these with it,
 * since its screen colour alone would be printed with others.
 */
export type ChosenColor = Pick<ColorFields, 'color' | 'mode' | 'cmyk'>;

/** The colour of a paint or stop without all else that this says. */
export function chosenColor({ color, cmyk }: ChosenColor): ChosenColor {
  return cmyk ? { color, mode: 'cmyk', cmyk } : { color };
}

/** A text that colours share when they look and print alike. */
export function colorKey({ color, cmyk }: ChosenColor): string {
  const hex = color.toLowerCase();
  return cmyk ? [hex, cmyk.c, cmyk.m, cmyk.y, cmyk.k].join() : hex;
}

/** The colour that inks print as. They are kept in whole percent. */
export function colorOfInks(inks: Cmyk): ChosenColor {
  const cmyk = mapInks(inks, value => Math.round(clamp(value, 0, 100)));
  return { color: rgbToHex(colorConverter.toRgb(cmyk)), mode: 'cmyk', cmyk };
}

/** Black ink alone, 0 to 100; all of it is plain black and none of it the paper. */
export function colorOfBlack(k: number): ChosenColor {
  if (k < 0.5) return { color: '#ffffff' };
  const inks = { c: 0, m: 0, y: 0, k };
  return k < 99.5 ? colorOfInks(inks) : { color: '#000000', mode: 'cmyk', cmyk: { ...inks, k: 100 } };
}

/** The gray of a light from 0 to 255. For a press it is as much black ink as looks like it. */
export function grayOf(light: number): ChosenColor {
  if (!colorConverter.isForPress?.()) return { color: rgbToHex({ r: light, g: light, b: light }) };
  let [least, most] = [0, 100];
  while (most - least > 0.25) {
    const k = (least + most) / 2;
    if (colorConverter.toRgb({ c: 0, m: 0, y: 0, k }).g > light) least = k;
    else most = k;
  }
  return colorOfBlack(most);
}

/** Whether a colour is printed with black ink alone. */
export function isBlackInk(cmyk: Cmyk | undefined): cmyk is Cmyk {
  return !!cmyk && !(cmyk.c || cmyk.m || cmyk.y);
}

export function mapInks({ c, m, y, k }: Cmyk, change: (value: number) => number): Cmyk {
  return { c: change(c), m: change(m), y: change(y), k: change(k) };
}
