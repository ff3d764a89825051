import type { Effect, Node } from '../../core/document/node';
import { actOf, liesBeneath } from '../../core/render/effect-table';
import { strengthen } from '../../core/render/layer-filters';
import { offscreenLayerPool } from '../../core/render/offscreen-layers';
import {
  type DrawRest,
  layOver,
  numberOf,
  ONLY_BENEATH,
  registerRasterEffect,
} from '../../core/render/raster-effects';
import { mixColors } from '../../engines/paint/color';
import { drawnLike, WHITE } from './plate-paints';

/** Whether an effect depends on the outline of the whole object. */
export const goesByShape = (effect: Effect): boolean =>
  !effect.hidden && (liesBeneath(effect) || actOf(effect) === 'fades');

/** Returns the printed part of an object with the shadows and feathered edges of the whole object. */
export function asPartOf(whole: Node, printed: Node): Node {
  const byShape = printed.effects!.filter(goesByShape);
  const others = printed.effects!.filter(each => !goesByShape(each));
  const feathers = byShape.filter(effect => actOf(effect) === 'fades');
  const fade = { ...whole, opacity: 1, blendMode: 'normal', effects: [{ type: SOLID }, ...feathers] } as Node;
  const rest = { ...printed, opacity: 1, blendMode: 'normal', effects: others } as Node;
  const drawRest: DrawRest = (shown, scale, place) => {
    const layer = drawnLike(shown, rest, scale, place);
    if (!feathers.length) return layer;
    const shape = drawnLike(shown, fade, scale, place);
    layOver(layer.context, shape.canvas, 0, 0, 'destination-in');
    offscreenLayerPool.release(shape);
    return layer;
  };
  // With other blend modes, an object's own shadow is visible through it.
  const around = (printed.blendMode ?? 'normal') === 'normal';
  // Blurred objects cast blurred shadows, which are visible through their edges.
  const soft = others.filter(effect => actOf(effect) === 'blurs');
  const effects = [...soft, ...byShape.map(asColor), { type: ONLY_BENEATH, around, drawRest }];
  return { ...whole, opacity: printed.opacity, blendMode: printed.blendMode, effects } as Node;
}

/**
 * Converts a shadow in the object's own colors. This plate has none of these colors, so only the darkening
 * remains.
 */
function asColor(effect: Effect): Effect {
  if (effect.shadowFrom !== 'darkness') return effect;
  const color = mixColors(WHITE, effect.black as string, numberOf(effect, 'darkness', 1));
  return { ...effect, shadowFrom: undefined, color };
}

/** An effect that makes all visible parts of an object opaque. */
const SOLID = 'solidShape';

registerRasterEffect(SOLID, ({ canvas }) => {
  strengthen(canvas);
  return null;
});
