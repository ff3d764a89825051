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

/** The colour that inks print as. They are kept in whole percent. */
export function colorOfInks(inks: Cmyk): ChosenColor {
  const cmyk = mapInks(inks, value => Math.round(clamp(value, 0, 100)));
  return { color: rgbToHex(colorConverter.toRgb(cmyk)), mode: 'cmyk', cmyk };
}

export function mapInks({ c, m, y, k }: Cmyk, change: (value: number) => number): Cmyk {
  return { c: change(c), m: change(m), y: change(y), k: change(k) };
}
