import { ownInksIn } from '../../color/separations/own-inks';
import { spotInks } from '../../color/separations/spot-inks';
import type { DocumentView } from '../../core/document/document-view';
import type { SolidPaint } from '../../core/document/paint-types';
import { hexOfInks } from '../../engines/paint/chosen-color';
import { colorConverter, rgbToHex } from '../../engines/paint/color';
import { spotCoverage } from '../../engines/paint/spot-coverage';
import { applyTint } from '../../engines/paint/swatch-link';
import { type FlatShape, regionColor } from './blend-tree';
import type { Color, Rgb } from './composite-color';

/** What is printed where shapes overlap, given from bottom to top, as one colour; null where none says it. */
export type InksOfRegion = (seen: readonly FlatShape[]) => SolidPaint | null;

/** Less of an ink than that can't be seen. */
const LEAST = 0.002;

/** These work on each ink by itself; others take white, which is no ink, for light. */
const BLENDS_INKS: ReadonlySet<string> = new Set(['normal', 'multiply']);

const PROCESS = ['c', 'm', 'y', 'k'];
const WHITE: Rgb = [1, 1, 1];

/**
 * Mixes colours plate by plate: inks with the same inks, and what names none as light, to be converted when it is written.
 * Pictures of the same artwork have the same colours, so that nobody sees where one begins.
 */
export function inkMixer(doc: DocumentView): InksOfRegion {
  const spots = new Map(spotInks(doc).map(ink => [ink.id, ink]));
  const ownInks = ownInksIn(doc);

  /** How much of each ink a colour names, from 0 to 1; null for one that has to be converted. */
  const amountsOf = (paint: SolidPaint): ReadonlyMap<string, number> | null => {
    const spot = paint.swatchId && spots.get(paint.swatchId);
    if (spot) return new Map([[spot.id, spotCoverage(paint.color, spot.color, paint.tint)]]);
    const inks = ownInks(paint);
    return inks && new Map(PROCESS.map((ink, i) => [ink, inks[i]]));
  };

  return seen => {
    const isMixed = seen.every(
      ({ color, mode, layers }) =>
        color && [mode, ...layers.map(layer => layer.mode)].every(each => BLENDS_INKS.has(each)),
    );
    if (!isMixed) return null;
    const amounts = seen.map(({ color }) => amountsOf(color!));
    /** The light that a plate leaves; what overprints covers none of the plates on which it isn't printed. */
    const lightOn = (lightOf: (place: number) => Rgb | null): Rgb => {
      const layers = seen.map((shape, place): FlatShape => {
        const own = lightOf(place);
        const { alpha } = shape.paint as Color;
        return { ...shape, paint: { rgb: own ?? WHITE, alpha: !own && shape.overprints ? 0 : alpha } };
      });
      return regionColor(layers, [...layers.keys()]);
    };
    const converted = lightOn(place => (amounts[place] ? null : (seen[place].paint as Color).rgb));
    const mixed = new Map<string, number>();
    for (const ink of new Set(amounts.flatMap(each => [...(each?.keys() ?? [])]))) {
      const [light] = lightOn(place => {
        const amount = amounts[place]?.get(ink);
        return amount ? [1 - amount, 1 - amount, 1 - amount] : null;
      });
      if (1 - light > LEAST) mixed.set(ink, 1 - light);
    }
    return paintOf(mixed, converted);
  };

  function paintOf(mixed: ReadonlyMap<string, number>, converted: Rgb): SolidPaint | null {
    const [r, g, b] = converted.map(value => Math.round(255 * value));
    const isPaper = Math.min(r, g, b) === 255;
    if (!mixed.size) return { type: 'solid', color: rgbToHex({ r, g, b }) };
    const ink = [...mixed.keys()].find(id => spots.has(id));
    if (ink) {
      const tint = mixed.get(ink)!;
      const color = applyTint(spots.get(ink)!.color, tint);
      return mixed.size === 1 && isPaper ? { type: 'solid', color, swatchId: ink, tint } : null;
    }
    const others = isPaper ? { c: 0, m: 0, y: 0, k: 0 } : colorConverter.toCmyk({ r, g, b });
    const percent = (name: 'c' | 'm' | 'y' | 'k') =>
      Math.min(100, others[name] + 100 * (mixed.get(name) ?? 0));
    const cmyk = { c: percent('c'), m: percent('m'), y: percent('y'), k: percent('k') };
    return { type: 'solid', color: hexOfInks(cmyk), mode: 'cmyk', cmyk };
  }
}
