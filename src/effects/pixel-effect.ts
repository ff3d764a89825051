import { artworkModule, now } from '../base/artwork-modules';
import { deepEqual } from '../base/equal';
import { filteredBounds } from '../core/bounds/node-bounds';
import { effectMarginProviders } from '../core/bounds/outsets';
import type { DocumentView } from '../core/document/document-view';
import type { Effect, Node } from '../core/document/node';
import { invertMatrix } from '../core/geometry/matrix';
import type { Matrix, Rect } from '../core/geometry/types';
import { type EffectType, registerEffectType, soundParameters } from '../core/live/effect-types';
import type { DrawingAhead } from '../core/live/settled-artwork';
import { registerNodePicturing } from '../core/render/node-pictures';
import type { OffscreenLayer } from '../core/render/offscreen-layers';
import { type RasterEffectContext, registerRasterEffect } from '../core/render/raster-effects';
import type { PixelProcesses } from '../engines/filters/processes';
import type { FilterTask } from './raster/filter-pictures';

/** A type of effect that changes the rendered image of an object. `P` are its parameters. */
interface PixelEffect<P extends object> extends Omit<EffectType, 'defaults'> {
  defaults: Readonly<P>;
  /** Returns how far the result extends beyond the object's bounds, in points. */
  outset(params: P, bounds: Rect | null): number;
}

/** An effect that is rendered for each view at the resolution of the view. */
export interface LayerEffect<P extends object> extends PixelEffect<P> {
  /**
   * Returns a new layer from the pool, or nothing to leave the image unchanged. `scale` is in device pixels
   * per point.
   */
  draw(
    layer: OffscreenLayer,
    params: P,
    scale: number,
    context: RasterEffectContext,
  ): OffscreenLayer | null | undefined;
}

/**
 * An effect whose image is cached with the object. It is rendered by the function with its name in
 * `PIXEL_PROCESSES`.
 */
export interface FilterEffect<P extends object> extends PixelEffect<P> {
  /**
   * Returns the settings for that function as plain data, or null to leave the object unchanged. Defaults to
   * the parameters.
   */
  settings?(params: P, bounds: Rect): object | null;
  /** Returns the direction of the filter's axes, or null if they aren't rotated. */
  axes?(params: P): Matrix | null;
  /** Returns the maximum number of pixels for filters that could otherwise take too much time or memory. */
  mostPixels?(params: P): number;
}

const names = new Set<string>();

/**
 * Whether a node has effects on pixels that exported files can't express as shadows, blurs or SVG filters.
 */
export function hasPixelEffects({ effects }: Node): boolean {
  return !!effects?.some(({ type, hidden }) => !hidden && type !== 'svgFilter' && names.has(type));
}

/**
 * Registers an effect on pixels with its type and its drawing function, which always gets validated
 * parameters. Features call this when their module loads.
 */
export function registerPixelEffect<P extends object>(name: string, effect: LayerEffect<P>): void {
  const { draw, outset, ...type } = effect;
  registerType(name, type, outset);
  registerRasterEffect(
    name,
    (layer, record, scale, context) => draw(layer, soundParameters<P>(record), scale, context),
    { margin: record => outset(soundParameters<P>(record), null) },
  );
}

const pictures = artworkModule(() => import('./raster/filter-pictures'));
const tasks = new WeakMap<Effect, { box: Rect; task: FilterTask | null }>();
const taskFinders = new Map<string, (doc: DocumentView, node: Node, effect: Effect) => FilterTask | null>();

/** Returns the images of a node's filters as work that is done before a file is drawn. */
export function filtersAhead(doc: DocumentView, node: Node): DrawingAhead[] {
  return (node.effects ?? []).flatMap(effect => {
    const task = effect.hidden ? null : taskFinders.get(effect.type)?.(doc, node, effect);
    return task ? async controls => (await pictures()).makeAhead(doc, node, effect, task, controls) : [];
  });
}

/** Registers an effect that looks the same in every view and position. */
export function registerFilterEffect<P extends object>(
  name: keyof PixelProcesses,
  effect: FilterEffect<P>,
): void {
  const { outset, settings, mostPixels, axes: axesOf, ...type } = effect;
  registerType(name, type, outset);
  const taskOf = (doc: DocumentView, node: Node, record: Effect): FilterTask | null => {
    const box = filteredBounds(doc, node);
    const known = tasks.get(record);
    if (!box) return null;
    if (known && deepEqual(known.box, box)) return known.task;
    const params = soundParameters<P>(record);
    const axes = axesOf?.(params) ?? null;
    const bounds = (axes && filteredBounds(doc, node, invertMatrix(axes))) ?? box;
    const told = settings ? settings(params, bounds) : params;
    const task = told && {
      type: name,
      settings: told,
      bounds,
      axes,
      outset: outset(params, box),
      seed: Number(record.seed) || 0,
      mostPixels: mostPixels?.(params),
    };
    tasks.set(record, { box, task });
    return task;
  };
  taskFinders.set(name, taskOf);
  registerNodePicturing(name, (doc, node, record, options) => {
    const task = taskOf(doc, node, record);
    const { viewRect, drafts } = options;
    if (viewRect && drafts === 'canvas') now(pictures)?.lookAround(doc, viewRect, filtersAhead);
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
