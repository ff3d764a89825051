import { clamp } from '../../base/numbers';
import type { Cmyk, ColorFields } from '../../core/document/paint-types';
import { colorConverter, rgbToHex } from './color';

/**
 * A colour as controls hand it on and paints, stops and swatches keep it: one that was mixed of inks has these with it,
 * since its screen colour alone would be printed with others.
 */
export type ChosenColor = Pick<ColorFields, 'color' | 'mode' | 'cmyk'>;

/** A colour with the swatch that it follows, if any: an ink exists only by its swatch. */
export type LinkedColor = Omit<ColorFields, 'opacity'>;

/** The colour of a paint or stop without all else that this says. */
export function chosenColor({ color, cmyk }: ChosenColor): ChosenColor {
  return cmyk ? { color, mode: 'cmyk', cmyk } : { color };
}

/** The same with the swatch that the colour follows, if any. */
export function linkedColor(color: ColorFields): LinkedColor {
  const { swatchId, tint } = color;
  const link = swatchId && { swatchId, ...(tint !== undefined && { tint }) };
  return { ...chosenColor(color), ...link };
}

/** A text that colours share when they look and print alike. */
export function colorKey({ color, cmyk }: ChosenColor): string {
  const hex = color.toLowerCase();
  return cmyk ? [hex, cmyk.c, cmyk.m, cmyk.y, cmyk.k].join() : hex;
}

/** The colour that inks print as. They are kept in whole percent. */
export function colorOfInks(inks: Cmyk): ChosenColor {
  const cmyk = mapInks(inks, value => Math.round(clamp(value, 0, 100)));
  return { color: hexOfInks(cmyk), mode: 'cmyk', cmyk };
}

/** What inks look like on the screen. */
export function hexOfInks(inks: Cmyk): string {
  return isFullBlack(inks) ? '#000000' : rgbToHex(colorConverter.toRgb(inks));
}

/**
 * Whether this is all of black ink alone. That is plain black on the screen and not the press's dark gray, wherever it comes
 * from: a laser, and whoever selects by colour, takes two blacks for two jobs.
 */
export function isFullBlack(inks: Cmyk): boolean {
  return isBlackInk(inks) && inks.k === 100;
}

/** Black ink alone, 0 to 100; none of it is the paper. */
export function colorOfBlack(k: number): ChosenColor {
  return k < 0.5 ? { color: '#ffffff' } : colorOfInks({ c: 0, m: 0, y: 0, k });
}

/** The gray of a light from 0 to 255. For a press it is as much black ink as looks like it. */
export function grayOf(light: number): ChosenColor {
  return colorConverter.isForPress?.()
    ? blackAsLight(light)
    : { color: rgbToHex({ r: light, g: light, b: light }) };
}

/** As much black ink as looks like that, whichever document is in front. */
export function blackAsLight(light: number): ChosenColor {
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
