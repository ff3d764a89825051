import type { CompoundNode, Node, PathNode } from '../document/node';
import { liveGeneratorOf } from '../live/live-kinds';
import { isBlended } from './blend-modes';
import { isPaintedAsOne } from './painted-as-one';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether the ink of a node is printed over what is below. Ignores settings for a fill or stroke that a path
 * doesn't have. Objects with effects never overprint, since they would mix with their own shadow.
 */
export function isOverprinted(node: Node): boolean {
  if (activeRasterEffects(node)) return false;
  if (!isPlain(node)) return !!(node.overprintFill || node.overprintStroke);
  return !!(node.fill && node.overprintFill) || !!(isStroked(node) && node.overprintStroke);
}

/**
 * Splits a path into fill and stroke if only one of them overprints, such as the black outline of a yellow
 * shape. Returns null for everything that is drawn in one step.
 */
export function partsByOverprint(node: Node): readonly [fill: Node, stroke: Node] | null {
  if (!node.overprintFill === !node.overprintStroke || !isPlain(node) || !node.fill || !isStroked(node))
    return null;
  if (isBlended(node) || isPaintedAsOne(node)) return null;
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
