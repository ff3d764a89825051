import { lerp } from '../../base/numbers';
import type { ColorFields, GradientStop, SolidPaint } from '../../core/document/paint-types';
import { colorOfInks } from './chosen-color';
import { colorConverter, mixColors } from './color';
import { stopsAround } from './gradient';
import { inksBetween, inksOf } from './named-inks';

/**
 * The colour between two with what it is printed with: a tint between two of one swatch, inks between those of both. White
 * is no ink, so that an ink can fade to it. `color` is given where it doesn't lie straight between them.
 */
export function mixInks(a: ColorFields, b: ColorFields, t: number, color?: string): ColorFields {
  const [fromInks, toInks] = [a, b].map(inksOf);
  // Plain black is black ink alone on a press. Along the hue wheel lie colours that neither side's inks can give.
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

/** A place in a gradient as a paint of its own, with its inks. */
export function gradientPaintAt(stops: readonly GradientStop[], offset: number): SolidPaint {
  const around = stopsAround(stops, offset);
  if (!around) return { type: 'solid', color: '#000000' };
  const [a, b, t] = around;
  const opacity = lerp(a.opacity ?? 1, b.opacity ?? 1, t);
  return { type: 'solid', ...mixInks(a, b, t), ...(opacity < 1 && { opacity }) };
}

/** How much of a swatch's colour this is; null for another colour. */
function tintOf({ swatchId, tint = 1, color }: ColorFields, of: string | undefined): number | null {
  if (swatchId === of) return tint;
  return !swatchId && color === '#ffffff' ? 0 : null;
}
