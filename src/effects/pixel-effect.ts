import { artworkModule, now } from '../base/artwork-modules';
import { isEqual } from '../base/equal';
import { boundsInSpace } from '../core/bounds/bounds-in-space';
import { filteredBounds } from '../core/bounds/node-bounds';
import { effectMarginProviders } from '../core/bounds/outsets';
import type { DocumentView } from '../core/document/document-view';
import type { Effect, Node } from '../core/document/node';
import { invertMatrix } from '../core/geometry/matrix';
import type { Matrix, Rect } from '../core/geometry/types';
import { type EffectType, registerEffectType, soundParameters } from '../core/live/effect-types';
import { registerNodePicturing } from '../core/render/node-pictures';
import type { LayerPool, OffscreenLayer } from '../core/render/offscreen-layers';
import { type RasterEffectContext, registerRasterEffect } from '../core/render/raster-effects';
import type { PixelProcesses } from '../engines/filters/processes';
import type { FilterCost, FilterTask } from './raster/filter-pictures';

/** A type of effect that changes the picture of an object; `P` are its parameters. */
interface PixelEffect<P extends object> extends Omit<EffectType, 'defaults'> {
  defaults: Readonly<P>;
  /** How far the result reaches beyond an object with these bounds, in points. */
  outset(params: P, bounds: Rect | null): number;
}

/** One that is drawn anew for every view, with the pixels of that. */
export interface LayerEffect<P extends object> extends PixelEffect<P> {
  /** Answers a new layer from the pool; nothing keeps the picture as it is. `scale` is device pixels a point. */
  draw(
    layer: OffscreenLayer,
    params: P,
    scale: number,
    pool: LayerPool,
    context: RasterEffectContext,
  ): OffscreenLayer | null | undefined;
}

/** One whose picture belongs to its object, made by the function of its name in `PIXEL_PROCESSES`. */
export interface FilterEffect<P extends object> extends PixelEffect<P> {
  /** What that function has to know, as plain data; null leaves the object as it is. Absent, it gets the parameters. */
  settings?(params: P, bounds: Rect): object | null;
  /** Where the axes of the filter lead on the page; null for upright ones. */
  axes?(params: P): Matrix | null;
  /** Where that depends on the parameters more than can be found out by trying. */
  cost?(params: P): FilterCost;
}

const names = new Set<string>();

/** Whether a picture of the node is more than its outlines and what files can say of shadows, blurs and SVG filters. */
export function hasPixelEffects({ effects }: Node): boolean {
  return !!effects?.some(({ type, hidden }) => !hidden && type !== 'svgFilter' && names.has(type));
}

/**
 * Brings an effect on pixels: its type for commands, dialogs and panels, and its drawing. Every feature that has such
 * effects calls this while its module loads. The drawing gets sound parameters, whatever a record from outside says.
 */
export function registerPixelEffect<P extends object>(name: string, effect: LayerEffect<P>): void {
  const { draw, outset, ...type } = effect;
  registerType(name, type, outset);
  registerRasterEffect(
    name,
    (layer, record, scale, pool, context) => draw(layer, soundParameters<P>(record), scale, pool, context),
    { margin: record => outset(soundParameters<P>(record), null) },
  );
}

const pictures = artworkModule(() => import('./raster/filter-pictures'));
const ahead = artworkModule(() => import('./raster/pictures-ahead'));
const tasks = new WeakMap<Effect, { box: Rect; task: FilterTask | null }>();

/** Brings an effect that looks the same in every view and at every place. */
export function registerFilterEffect<P extends object>(
  name: keyof PixelProcesses,
  effect: FilterEffect<P>,
): void {
  const { outset, settings, cost, axes: axesOf, ...type } = effect;
  registerType(name, type, outset);
  const taskOf = (doc: DocumentView, node: Node, record: Effect): FilterTask | null => {
    const box = filteredBounds(doc, node);
    const known = tasks.get(record);
    if (!box) return null;
    if (known && isEqual(known.box, box)) return known.task;
    const params = soundParameters<P>(record);
    const axes = axesOf?.(params) ?? null;
    const bounds = (axes && boundsInSpace(doc, node, invertMatrix(axes))) ?? box;
    const told = settings ? settings(params, bounds) : params;
    const task = told && {
      ...{ type: name, settings: told, bounds, axes, outset: outset(params, box) },
      seed: Number(record.seed) || 0,
      cost: cost?.(params),
    };
    tasks.set(record, { box, task });
    return task;
  };
  registerNodePicturing(name, (doc, node, record, options) => {
    const task = taskOf(doc, node, record);
    if (options.viewRect && options.drafts === 'canvas') now(ahead)?.lookAround(doc, options);
    return task && now(pictures)?.filteredPicture(doc, node, record, task, options);
  });
}

function registerType<P extends object>(
  name: string,
  type: Omit<PixelEffect<P>, 'outset'>,
  outset: PixelEffect<P>['outset'],
): void {
  registerEffectType(name, { ...type, defaults: type.defaults as Readonly<Record<string, unknown>> });
  names.add(name);
  effectMarginProviders.set(name, (record, bounds) => outset(soundParameters<P>(record), bounds));
}
