import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../document/document-view';
import type { Node } from '../document/node';
import { isMasked } from '../live/mask-art';
import { contextMatrix } from './device-rect';
import { drawHooks } from './draw-hooks';
import type { DrawOptions } from './draw-options';
import { type OffscreenLayer, offscreenLayerPool } from './offscreen-layers';

export type PaintNode = (
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  node: Node | null | undefined,
  options: DrawOptions,
) => void;

/**
 * Draws nodes so that each hides everything below it within its shape, even if it is transparent. `context`
 * must belong to the group's own layer.
 */
export function drawKnockoutGroup(
  context: CanvasRenderingContext2D,
  doc: DocumentView,
  members: readonly Node[],
  options: DrawOptions,
  paintNode: PaintNode,
): void {
  const transform = contextMatrix(context);
  const { width, height } = context.canvas;
  const layers: OffscreenLayer[] = [];
  const picture = (node: Node) => {
    const layer = offscreenLayerPool.acquire(width, height);
    layers.push(layer);
    layer.context.setTransform(...transform);
    paintNode(layer.context, doc, node, options);
    return layer.canvas;
  };
  for (const member of members) {
    if (member.hidden) continue;
    try {
      const look = picture(member);
      const shape = isSeeThrough(member) && !member.knockoutShape ? picture(solidCopy(member)) : look;
      context.save();
      context.resetTransform();
      context.globalCompositeOperation = 'destination-out';
      context.drawImage(shape, 0, 0);
      // Fills exactly what was cleared. Drawn over it, smoothed edges would let the background through.
      context.globalCompositeOperation = 'lighter';
      context.drawImage(look, 0, 0);
      context.restore();
    } finally {
      for (const layer of layers.splice(0)) offscreenLayerPool.release(layer);
    }
  }
}

function isSeeThrough(node: Node): boolean {
  return (node.opacity ?? 1) < 1 || (isMasked(node) && !!drawHooks.opacityMask);
}

const solidCopies = new WeakMap<Node, Node>();

/**
 * Returns the node at full opacity and without its mask. Always the same record for a node, since caches are
 * keyed by it.
 */
function solidCopy(node: Node): Node {
  return getOrMake(solidCopies, node, () => ({ ...node, opacity: 1, opacityMask: undefined }));
}
