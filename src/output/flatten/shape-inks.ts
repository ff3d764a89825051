import { processInksIn } from '../../color/separations/process-plate';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { SolidPaint } from '../../core/document/paint-types';
import { plainPress } from '../../engines/color/icc/plain-press';
import { LEAST_INK, PROCESS_INKS } from '../../engines/color/icc/press-models';
import { hexOfInks } from '../../engines/paint/chosen-color';
import type { Color } from '../../engines/paint/composite-color';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { applyTint } from '../../engines/paint/swatch-link';
import { type FlatShape, regionColor } from './blend-tree';

/**
 * Returns the printed color of overlapping shapes, ordered from bottom to top, or null if no single color
 * matches.
 */
export type InksOfRegion = (seen: readonly FlatShape[]) => SolidPaint | null;

/** Smaller amounts of ink are invisible. */
const LEAST = 0.002;

/** Blend modes that work on each ink separately. The others would treat unprinted paper as light. */
const BLENDS_INKS: ReadonlySet<string> = new Set(['normal', 'multiply']);

/**
 * Returns a function that mixes colors plate by plate. Colors without inks are converted first, exactly as in
 * raster images, so that no seams are visible.
 */
export function inkMixer(doc: DocumentView): InksOfRegion {
  const spots = new Map(spotInks(doc).map(ink => [ink.id, ink]));
  const inksOf = processInksIn(doc, plainPress());

  /** Returns the amount of each ink in a color, from 0 to 1. */
  const amountsOf = (paint: SolidPaint): ReadonlyMap<string, number> => {
    const spot = paint.swatchId && spots.get(paint.swatchId);
    if (spot) return new Map([[spot.id, spotCoverage(paint.color, spot.color, paint.tint)]]);
    const amounts = inksOf(paint);
    return new Map(PROCESS_INKS.map((ink, i) => [ink, amounts[i]]));
  };

  return seen => {
    const isMixed = seen.every(
      ({ color, mode, layers }) =>
        color && [mode, ...layers.map(layer => layer.mode)].every(each => BLENDS_INKS.has(each)),
    );
    if (!isMixed) return null;
    const amounts = seen.map(({ color }) => amountsOf(color!));
    const mixed = new Map<string, number>();
    for (const ink of new Set(amounts.flatMap(each => [...each.keys()]))) {
      // Overprinting paint has no effect on plates on which it has no ink.
      const layers = seen.map((shape, place): FlatShape => {
        const amount = amounts[place].get(ink) ?? 0;
        const light = 1 - amount;
        const alpha = shape.overprints && amount < LEAST_INK ? 0 : (shape.paint as Color).alpha;
        return { ...shape, paint: { rgb: [light, light, light], alpha } };
      });
      const [light] = regionColor(layers, [...layers.keys()]);
      if (1 - light > LEAST) mixed.set(ink, 1 - light);
    }
    return paintOf(mixed);
  };

  function paintOf(mixed: ReadonlyMap<string, number>): SolidPaint | null {
    const ink = [...mixed.keys()].find(id => spots.has(id));
    if (ink) {
      const tint = mixed.get(ink)!;
      const color = applyTint(spots.get(ink)!.color, tint);
      return mixed.size === 1 ? { type: 'solid', color, swatchId: ink, tint } : null;
    }
    const percent = (name: 'c' | 'm' | 'y' | 'k') => 100 * (mixed.get(name) ?? 0);
    const cmyk = { c: percent('c'), m: percent('m'), y: percent('y'), k: percent('k') };
    return { type: 'solid', color: hexOfInks(cmyk), mode: 'cmyk', cmyk };
  }
}
