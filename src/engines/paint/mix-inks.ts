import { lerp } from '../../base/numbers';
import type { ColorFields, GradientStop, SolidPaint } from '../../core/document/paint-types';
import { colorOfInks } from './chosen-color';
import { colorConverter, mixColors } from './color';
import { stopsAround } from './gradient';
import { inksBetween, inksOf } from './named-inks';

/**
 * Mixes two colors and what they are printed with: tints of the same swatch, or else their inks. White counts
 * as no ink, so any ink can fade to it. Pass `color` if the result isn't a linear mixture.
 */
export function mixInks(a: ColorFields, b: ColorFields, t: number, color?: string): ColorFields {
  const [fromInks, toInks] = [a, b].map(inksOf);
  // In print, plain black is black ink alone. A given `color` may lie outside what the inks can mix.
  const hasInks = a.cmyk || b.cmyk || colorConverter.isForPress?.();
  const areMixed = !color && hasInks && fromInks && toInks;
  const mixed = color ?? mixColors(a.color, b.color, t);
  const printed = areMixed ? colorOfInks(inksBetween(fromInks, toInks, t)) : { color: mixed };
  const swatchId = a.swatchId ?? b.swatchId;
  const [from, to] = [a, b].map(side => tintOf(side, swatchId));
  if (!swatchId || from === null || to === null) return printed;
  const tint = lerp(from, to, t);
  return { ...printed, color: mixed, swatchId, ...(tint < 1 && { tint }) };
}

/** Returns the color at a position in a gradient as a solid paint with its inks. */
export function gradientPaintAt(stops: readonly GradientStop[], offset: number): SolidPaint {
  const around = stopsAround(stops, offset);
  if (!around) return { type: 'solid', color: '#000000' };
  const [a, b, t] = around;
  const opacity = lerp(a.opacity ?? 1, b.opacity ?? 1, t);
  return { type: 'solid', ...mixInks(a, b, t), ...(opacity < 1 && { opacity }) };
}

/** Returns the tint of a swatch that a color has, or null for another color. */
function tintOf({ swatchId, tint = 1, color }: ColorFields, of: string | undefined): number | null {
  if (swatchId === of) return tint;
  return !swatchId && color === '#ffffff' ? 0 : null;
}
