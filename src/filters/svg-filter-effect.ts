import type { Rect } from '../core/geometry/types';
import { registerFilterEffect } from '../effects/pixel-effect';
import { costOfFilter } from './pixel/svg/filter-cost';
import { FilterSpace, type PlacedFilter, reachOf } from './pixel/svg/filter-space';
import { parseSvgFilter } from './pixel/svg/parse-svg-filter';

/* The effect that draws an SVG filter. Importing this module registers it. */

export interface SvgFilterEffect {
  name: string;
  /** The text of one `filter` element, as it was chosen, written or read. */
  markup: string;
  /** The box of the object for which its coordinates were written, in units of the filter; null for any object. */
  box: Rect | null;
  /** Points of such a unit. */
  scale: number;
}

registerFilterEffect<SvgFilterEffect>('svgFilter', {
  label: 'SVG Filter',
  command: 'effect.svgFilter.apply',
  defaults: { name: '', markup: '', box: null, scale: 1 },
  ranges: { scale: [1e-6, 1e6] },
  lengths: ['scale'],
  normalize: ({ name, markup, box, ...effect }) => ({
    ...effect,
    name: String(name).slice(0, 200),
    markup: String(markup),
    box: soundBox(box),
  }),
  describe: ({ name }) => (name ? `SVG Filter: ${name}` : ''),
  outset: (params, bounds) => outsetOf(placedFilter(params), bounds),
  settings: placedFilter,
  cost: params => costOfFilter(parseSvgFilter(params.markup)!),
});

/** The filter of an effect as its drawing needs it; null for text that is none. */
export function placedFilter({ markup, box, scale }: SvgFilterEffect): PlacedFilter | null {
  const filter = parseSvgFilter(markup);
  return filter?.steps.length ? { filter, box, scale } : null;
}

/** How far a filter draws beyond an object on the worst side, in points. */
function outsetOf(placed: PlacedFilter | null, bounds: Rect | null): number {
  if (!placed || !bounds) return 0;
  const space = new FilterSpace(placed, { k: 1, ox: 0, oy: 0, bounds });
  const { x, y, w, h } = space.region;
  const beyond = Math.max(0, -x, -y, x + w - bounds.w, y + h - bounds.h);
  return Math.min(beyond, reachOf(placed.filter, space));
}

function soundBox(box: unknown): Rect | null {
  const { x, y, w, h } = (box ?? {}) as Rect;
  return [x, y, w, h].every(Number.isFinite) && w >= 0 && h >= 0 ? { x, y, w, h } : null;
}
