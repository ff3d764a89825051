import { effectMarginProviders } from '../core/bounds/outsets';
import type { Node } from '../core/document/node';
import { type EffectType, registerEffectType, soundParameters } from '../core/live/effect-types';
import type { LayerPool, OffscreenLayer } from '../core/render/offscreen-layers';
import { type RasterEffectContext, registerRasterEffect } from '../core/render/raster-effects';

/** A type of effect that changes the picture of an object, with its drawing; `P` are its parameters. */
export interface PixelEffect<P extends object> extends Omit<EffectType, 'defaults'> {
  defaults: Readonly<P>;
  /** Answers a new layer from the pool; nothing keeps the picture as it is. `scale` is device pixels a point. */
  draw(
    layer: OffscreenLayer,
    params: P,
    scale: number,
    pool: LayerPool,
    context: RasterEffectContext,
  ): OffscreenLayer | null | undefined;
  /** How far the result reaches beyond the object, in points. */
  outset(params: P): number;
}

const names = new Set<string>();

/** Whether a picture of the node is more than its outlines and what files can say of shadows and blurs. */
export function hasPixelEffects({ effects }: Node): boolean {
  return !!effects?.some(effect => effect && !effect.hidden && names.has(effect.type));
}

/**
 * Brings an effect on pixels: its type for commands, dialogs and panels, and its drawing. Every feature that has such
 * effects calls this while its module loads. The drawing gets sound parameters, whatever a record from outside says.
 */
export function registerPixelEffect<P extends object>(name: string, effect: PixelEffect<P>): void {
  const { draw, outset, defaults, ...type } = effect;
  registerEffectType(name, { ...type, defaults: defaults as Readonly<Record<string, unknown>> });
  names.add(name);
  registerRasterEffect(
    name,
    (layer, record, scale, pool, context) => draw(layer, soundParameters<P>(record), scale, pool, context),
    { margin: record => outset(soundParameters<P>(record)) },
  );
  effectMarginProviders.set(name, record => outset(soundParameters<P>(record)));
}
