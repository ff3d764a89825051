import { isEqual } from '../../base/equal';
import { clamp } from '../../base/numbers';
import type { ColorFields, GradientPaint, Paint } from '../../core/document/paint-types';
import { type ChosenColor, chosenColor, mapInks } from './chosen-color';
import { hexToRgb, rgbToHex } from './color';
import { isGradientPaint } from './gradient';
import { recolored, updateStop } from './gradient-edits';

type Linkable = Pick<ColorFields, 'swatchId' | 'tint'>;

/** A swatch's colour mixed with white: 1 or no tint is all of the colour, 0 is white. */
export function applyTint(hex: string, tint?: number): string {
  if (tint === undefined || tint >= 1) return hex;
  const t = clamp(tint, 0, 1);
  const { r, g, b } = hexToRgb(hex);
  return rgbToHex({ r: 255 - (255 - r) * t, g: 255 - (255 - g) * t, b: 255 - (255 - b) * t });
}

/** A share of a swatch's colour; where that names its inks, of these, too. */
export function tintedColor(source: ChosenColor, tint = 1): ChosenColor {
  const { cmyk } = source;
  return chosenColor({
    color: applyTint(source.color, tint),
    ...(cmyk && { cmyk: mapInks(cmyk, value => Math.round(value * clamp(tint, 0, 1))) }),
  });
}

/** The paint or stop off its swatch. Its colour stays, but a tint is a share of the swatch's colour and goes, too. */
export function withoutSwatch<T extends Linkable>(record: T): T {
  const { swatchId: _, tint: __, ...rest } = record;
  return rest as T;
}

/** Links a paint or stop to the swatch `id`; null takes the link away and `undefined` leaves it as it is. */
export function setSwatchLink<T extends Linkable>(record: T, id: string | null | undefined): T {
  if (id === undefined) return record;
  if (id === null) return withoutSwatch(record);
  // Only a paint that follows a swatch already has a tint that means something.
  return record.swatchId ? { ...record, swatchId: id } : { ...withoutSwatch(record), swatchId: id };
}

/**
 * A gradient with another colour in one stop, which follows the global swatch `swatchId`, or none any more. A stop that
 * follows that swatch already stays as it is, with its tint.
 */
export function withStopColor(
  paint: GradientPaint,
  index: number,
  color: ChosenColor,
  swatchId: string | null = null,
): GradientPaint {
  if (swatchId && paint.stops[index]?.swatchId === swatchId) return paint;
  const { stops, ...rest } = updateStop(paint, index, chosenColor(color));
  const linked = stops.map((stop, i) => (i === index ? setSwatchLink(stop, swatchId) : stop));
  return withoutSwatch({ ...rest, stops: linked });
}

/**
 * A linked colour as its swatch has it now, in its own tint, or without its link when there is no such swatch. The same
 * record when nothing changes.
 */
export function followColor<T extends ColorFields>(record: T, source: Paint | null | undefined): T {
  if (!source) return withoutSwatch(record);
  if (source.type !== 'solid') return record;
  const next = tintedColor(source, record.tint);
  const stays = next.color === record.color && isEqual(next.cmyk, record.cmyk);
  return stays ? record : recolored(record, next as Partial<T>);
}

/**
 * The paint with everything in it that is linked to a swatch passing `test` taking over that swatch's new paint, or
 * losing the link when `paintFor` answers none. Links then lead to `newId`, when it is given. What doesn't change keeps
 * its identity.
 */
export function repointPaint(
  paint: Paint,
  test: (id: string) => boolean,
  paintFor: (id: string) => Paint | null | undefined,
  newId?: string | null,
): Paint {
  const isLinked = ({ swatchId }: Linkable) => swatchId !== undefined && test(swatchId);
  const repoint = <T extends ColorFields>(record: T): T => {
    const followed = followColor(record, paintFor(record.swatchId!));
    return newId === undefined || !followed.swatchId || newId === record.swatchId
      ? followed
      : setSwatchLink(followed, newId);
  };
  if (paint.type === 'solid') return isLinked(paint) ? repoint(paint) : paint;
  if (!isGradientPaint(paint)) return paint;
  const stops = paint.stops.map(stop => (isLinked(stop) ? repoint(stop) : stop));
  return stops.every((stop, i) => stop === paint.stops[i]) ? paint : { ...paint, stops };
}
