import { deepEqual } from '../../base/equal';
import { clamp } from '../../base/numbers';
import type { Swatch } from '../../core/document/node';
import type { ColorFields, GradientPaint, Paint } from '../../core/document/paint-types';
import { type ChosenColor, chosenColor, mapInks } from './chosen-color';
import { mixColors } from './color';
import { isGradientPaint } from './gradient';
import { recolored, updateStop } from './gradient-edits';

type Linkable = Pick<ColorFields, 'swatchId' | 'tint'>;

/** Mixes a swatch's color with white: 1 or undefined is the full color, 0 is white. */
export function applyTint(hex: string, tint?: number): string {
  if (tint === undefined || tint >= 1) return hex;
  return mixColors('#ffffff', hex, Math.max(0, tint));
}

/** Returns a tint of a color, including its inks. */
export function tintedColor(source: ChosenColor, tint = 1): ChosenColor {
  const { cmyk } = source;
  return chosenColor({
    color: applyTint(source.color, tint),
    ...(cmyk && { cmyk: mapInks(cmyk, value => Math.round(value * clamp(tint, 0, 1))) }),
  });
}

/** Removes the link to a swatch. The color stays, but the tint is removed, since it refers to the swatch. */
export function withoutSwatch<T extends Linkable>(record: T): T {
  const { swatchId: _, tint: __, ...rest } = record;
  return rest as T;
}

/** Links a paint or stop to a swatch. Null removes the link. */
export function setSwatchLink<T extends Linkable>(record: T, id: string | null): T {
  if (id === null) return withoutSwatch(record);
  // Without a previous link, the tint has no meaning.
  return record.swatchId ? { ...record, swatchId: id } : { ...withoutSwatch(record), swatchId: id };
}

/**
 * Changes the color of a gradient stop and links it to the global swatch `swatchId`, or to none. If it is
 * already linked to that swatch, it stays as it is, with its tint.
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
 * Updates a linked color from its swatch and keeps its tint. Removes the link if the swatch doesn't exist.
 * Returns the same record if nothing changes.
 */
export function followColor<T extends ColorFields>(record: T, source: Paint | null | undefined): T {
  if (!source) return withoutSwatch(record);
  if (source.type !== 'solid') return record;
  const next = tintedColor(source, record.tint);
  const stays = next.color === record.color && deepEqual(next.cmyk, record.cmyk);
  return stays ? record : recolored(record, next as Partial<T>);
}

/**
 * Returns the swatch that colors linked to `id` follow from now on, null to remove their link, or undefined to
 * leave them alone.
 */
export type LinkChange = (id: string) => Swatch | null | undefined;

/** Updates the links in a paint. Unchanged parts keep their identity. */
export function repointPaint(paint: Paint, change: LinkChange): Paint {
  const repoint = <T extends ColorFields>(record: T): T => {
    const swatch = record.swatchId ? change(record.swatchId) : undefined;
    if (swatch === undefined) return record;
    const followed = followColor(record, swatch?.paint);
    // Only global swatches have links.
    if (!swatch?.global) return withoutSwatch(followed);
    return swatch.id === record.swatchId ? followed : { ...followed, swatchId: swatch.id };
  };
  if (paint.type === 'solid') return repoint(paint);
  if (!isGradientPaint(paint)) return paint;
  const stops = paint.stops.map(repoint);
  return stops.every((stop, i) => stop === paint.stops[i]) ? paint : { ...paint, stops };
}
