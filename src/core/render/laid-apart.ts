import type { Node } from '../document/node';
import { isBlended } from './blend-modes';
import { isPaintedAsOne } from './painted-as-one';
import { blendsSeveralPaints } from './several-paints';

/** Node types that are painted in one step, including their opacity and blend mode. */
export const DRAWN_AT_ONCE: ReadonlySet<Node['type']> = new Set(['path', 'compound', 'text', 'image']);

/**
 * Whether a node is composited as a whole. Opacity, blend mode, masks and effects then apply to everything in
 * the group or object together.
 */
export function isLaidApart(node: Node): boolean {
  if (isPaintedAsOne(node)) return true;
  if (DRAWN_AT_ONCE.has(node.type)) return blendsSeveralPaints(node) || (isBlended(node) && isTiled(node));
  return isBlended(node) || !!node.isolate || !!node.knockout;
}

/**
 * Whether a paint is drawn as tiles. These overlap slightly to avoid gaps, so they must be opaque and blended
 * as a whole. Files also store freeform gradients as tiles, which many programs would blend twice.
 */
function isTiled({ fill, stroke }: Node): boolean {
  return [fill, stroke].some(paint => paint?.type === 'pattern' || paint?.type === 'freeform');
}
