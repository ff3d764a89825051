import type { Node } from '../document/node';
import { isMasked } from '../live/mask-art';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether effects or a mask apply to a picture of everything that a node paints. Nothing in it blends with
 * what is below.
 */
export function isPaintedAsOne(node: Node): boolean {
  return isMasked(node) || activeRasterEffects(node) !== null;
}
