import type { CompoundNode, Node, PathNode } from '../document/node';
import { liveGeneratorOf } from '../live/live-kinds';
import { isMasked } from '../live/mask-art';
import { blendOperation } from './blend-modes';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether the ink of a node is printed over what lies beneath. What a path isn't painted with doesn't count, and an object
 * with effects would be mixed with its own shadow.
 */
export function isOverprinted(node: Node): boolean {
  if (activeRasterEffects(node)) return false;
  if (!isPlain(node)) return !!(node.overprintFill || node.overprintStroke);
  return !!(node.fill && node.overprintFill) || !!(isStroked(node) && node.overprintStroke);
}

/**
 * The fill and the stroke of a path of which only one is printed over what lies beneath, such as a yellow shape with a
 * black outline; null for all that is drawn in one go.
 */
export function partsByOverprint(node: Node): readonly [fill: Node, stroke: Node] | null {
  if (!node.overprintFill === !node.overprintStroke || !isPlain(node) || !node.fill || !isStroked(node))
    return null;
  if ((node.opacity ?? 1) < 1 || blendOperation(node.blendMode) !== 'source-over') return null;
  if (isMasked(node) || activeRasterEffects(node)) return null;
  let known = parts.get(node);
  if (!known) {
    const fill = { ...node, stroke: null, overprintStroke: undefined };
    parts.set(node, (known = [fill, { ...node, fill: null, overprintFill: undefined }]));
  }
  return known;
}

const parts = new WeakMap<Node, readonly [Node, Node]>();

function isPlain(node: Node): node is PathNode | CompoundNode {
  if (node.type !== 'path' && node.type !== 'compound') return false;
  const kind = liveGeneratorOf(node);
  return !kind || !!kind.paintsStroke;
}

const isStroked = ({ stroke, strokeWidth }: PathNode | CompoundNode): boolean => !!stroke && strokeWidth > 0;
