import { ownInksIn } from '../../color/separations/own-inks';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { SolidPaint } from '../../core/document/paint-types';
import { colorConverter, hexToRgb, rgbToHex } from '../../paint/model/color';
import { spotCoverage } from '../../paint/model/spot-coverage';
import { applyTint } from '../../paint/model/swatch-link';
import { type FlatShape, regionColor } from './blend-tree';

/** What is printed where shapes overlap, as a colour with its inks; null where no single colour says it. */
export type InksOfRegion = (seen: readonly FlatShape[]) => SolidPaint | null;

/** Less of an ink than that can't be seen. */
const LEAST = 0.002;

/** These work on each ink by itself; others take white, which is no ink, for light. */
const BLENDS_INKS: ReadonlySet<string> = new Set(['normal', 'multiply']);

/** Mixes the inks of a document as a press would that knows transparency: each plate by itself. */
export function inkMixer(doc: DocumentView): InksOfRegion {
  const spots = new Map(spotInks(doc).map(ink => [ink.id, ink]));
  const ownInks = ownInksIn(doc);
  const known = new Map<SolidPaint, ReadonlyMap<string, number>>();

  /** How much of each ink a colour has, from 0 to 1. */
  const amountsOf = (paint: SolidPaint): ReadonlyMap<string, number> => {
    let amounts = known.get(paint);
    if (amounts) return amounts;
    const spot = paint.swatchId && spots.get(paint.swatchId);
    if (spot) amounts = new Map([[spot.id, spotCoverage(paint.color, spot.color, paint.tint)]]);
    else {
      const { c, m, y, k } = colorConverter.toCmyk(hexToRgb(paint.color));
      const inks = ownInks(paint) ?? [c, m, y, k].map(value => value / 100);
      amounts = new Map(PROCESS.map((ink, i) => [ink, inks[i]]));
    }
    known.set(paint, amounts);
    return amounts;
  };

  return seen => {
    const colors = seen.flatMap(({ color }) => color ?? []);
    const isMixed = seen.every(({ mode, layers }) =>
      [mode, ...layers.map(layer => layer.mode)].every(each => BLENDS_INKS.has(each)),
    );
    if (colors.length < seen.length || !isMixed) return null;
    const amounts = colors.map(amountsOf);
    const inks = new Set([...PROCESS, ...amounts.flatMap(each => [...each.keys()])]);
    const mixed = new Map<string, number>();
    for (const ink of inks) {
      const layers = seen.map((shape, i): FlatShape => {
        const amount = amounts[i].get(ink) ?? 0;
        const light = 1 - amount;
        const { alpha } = shape.paint as { alpha: number };
        // What overprints leaves the plates of inks alone that it doesn't have.
        const isLeft = shape.overprints && !amount;
        return { ...shape, paint: { rgb: [light, light, light], alpha: isLeft ? 0 : alpha } };
      });
      const amount = 1 - regionColor(layers, [...layers.keys()])[0];
      if (amount > LEAST) mixed.set(ink, amount);
    }
    const printed = [...mixed.keys()].filter(ink => spots.has(ink));
    if (printed.length) {
      const [id] = printed;
      const tint = mixed.get(id)!;
      return mixed.size > 1
        ? null
        : { type: 'solid', color: applyTint(spots.get(id)!.color, tint), swatchId: id, tint };
    }
    const [c, m, y, k] = PROCESS.map(ink => 100 * (mixed.get(ink) ?? 0));
    const { r, g, b } = colorConverter.toRgb({ c, m, y, k });
    return { type: 'solid', color: rgbToHex({ r, g, b }), mode: 'cmyk', cmyk: { c, m, y, k } };
  };
}

const PROCESS = ['c', 'm', 'y', 'k'];
