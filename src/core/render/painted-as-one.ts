import type { Node } from '../document/node';
import { isMasked } from '../live/mask-art';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether effects or a mask work on a picture of all that a node paints: what is in it then blends with nothing beneath.
 */
export function isPaintedAsOne(node: Node): boolean {
  return isMasked(node) || activeRasterEffects(node) !== null;
}
