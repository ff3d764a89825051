import type { Node } from '../document/node';
import { isMasked } from '../live/mask-art';
import { blendOperation } from './blend-modes';
import { activeRasterEffects } from './raster-effects';
import { blendsSeveralPaints } from './several-paints';

/** What is painted in one step, with its opacity and blend mode. */
export const DRAWN_AT_ONCE: ReadonlySet<Node['type']> = new Set(['path', 'compound', 'text', 'image']);

/**
 * Whether a node is composited as a whole: opacity and blend mode take all that a group holds, or that an object paints,
 * as one, and so do masks and effects.
 */
export function isLaidApart(node: Node): boolean {
  if (isMasked(node) || activeRasterEffects(node)) return true;
  const isTransparent = (node.opacity ?? 1) < 1 || blendOperation(node.blendMode) !== 'source-over';
  if (DRAWN_AT_ONCE.has(node.type)) return blendsSeveralPaints(node) || (isTransparent && isTiled(node));
  return isTransparent || !!node.isolate || !!node.knockout;
}

/**
 * Tiles overlap a little, so that no gap is seen between them, and only look right as one opaque area. Files hold freeform
 * gradients as tiles, too, which many programs would blend twice.
 */
function isTiled({ fill, stroke }: Node): boolean {
  return [fill, stroke].some(paint => paint?.type === 'pattern' || paint?.type === 'freeform');
}
