import { transformRectBounds } from '../core/bounds/rects';
import { invertMatrix } from '../core/geometry/matrix';
import type { Matrix, Rect } from '../core/geometry/types';
import { registerFilterEffect } from '../effects/pixel-effect';
import { mostPixelsOf } from '../engines/filters/svg/filter-cost';
import { FilterSpace, type PlacedFilter, reachOf } from '../engines/filters/svg/filter-space';
import { parseSvgFilter } from '../engines/filters/svg/parse-svg-filter';

/* The effect that applies an SVG filter. Importing this module registers it. */

export interface SvgFilterEffect {
  name: string;
  /** The markup of a single `filter` element. */
  markup: string;
  /**
   * The bounding box of the object that the coordinates were written for, in filter units. Null if the filter
   * works for any object.
   */
  box: Rect | null;
  /** Points per filter unit. */
  scale: number;
  /**
   * The directions of the filter's axes on the page, as the first four numbers of a matrix. Only set for
   * filters from rotated or mirrored drawings.
   */
  axes: readonly number[] | null;
}

registerFilterEffect<SvgFilterEffect>('svgFilter', {
  label: 'SVG Filter',
  command: 'effect.svgFilter.apply',
  defaults: { name: '', markup: '', box: null, scale: 1, axes: null },
  ranges: { scale: [1e-6, 1e6] },
  lengths: ['scale'],
  normalize: ({ name, markup, box, axes, ...effect }) => ({
    ...effect,
    name: String(name).slice(0, 200),
    markup: String(markup),
    box: soundBox(box),
    axes: soundAxes(axes),
  }),
  describe: ({ name }) => (name ? `SVG Filter: ${name}` : ''),
  outset(params, bounds) {
    const axes = filterAxes(params);
    if (!axes || !bounds) return svgFilterOutset(placedFilter(params), bounds);
    const [a, b, c, d] = axes.map(Math.abs);
    const turned = transformRectBounds(bounds, invertMatrix(axes));
    return svgFilterOutset(placedFilter(params), turned) * Math.max(a + c, b + d);
  },
  axes: filterAxes,
  settings: placedFilter,
  mostPixels: params => mostPixelsOf(parseSvgFilter(params.markup)!),
});

/** Returns the parsed filter of an effect with its coordinate system, or null if the markup is invalid. */
export function placedFilter({ markup, box, scale }: SvgFilterEffect): PlacedFilter | null {
  const filter = parseSvgFilter(markup);
  return filter?.steps.length ? { filter, box, scale } : null;
}

export function filterAxes({ axes }: SvgFilterEffect): Matrix | null {
  return axes && ([...axes, 0, 0] as unknown as Matrix);
}

/** Returns the maximum distance that a filter draws beyond the object, in points. */
function svgFilterOutset(placed: PlacedFilter | null, bounds: Rect | null): number {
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

function soundAxes(axes: unknown): readonly number[] | null {
  if (!Array.isArray(axes) || axes.length !== 4 || !axes.every(Number.isFinite)) return null;
  const [a, b, c, d] = axes;
  const size = Math.abs(a * d - b * c);
  // Nearly degenerate axes would need extremely large images.
  return size > 0.01 && Math.max(...axes.map(Math.abs)) < 100 ? axes : null;
}
