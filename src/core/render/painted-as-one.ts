import type { Node } from '../document/node';
import { isMasked } from '../live/mask-art';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether effects or a mask work on all that a node paints together. Without them the fill and the stroke of a path lie
 * on the drawing one by one, each as transparent as the path.
 */
export function isPaintedAsOne(node: Node): boolean {
  return isMasked(node) || activeRasterEffects(node) !== null;
}
