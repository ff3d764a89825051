import type { DocumentTree } from '../document/document-tree';
import type { Node } from '../document/node';
import { artworkKindOf } from '../live/live-kinds';
import { blendOperation } from './blend-modes';
import { activeRasterEffects } from './raster-effects';

/**
 * Whether what is in a container only shows together: none of its objects can be drawn, or moved as a picture, apart
 * from the others. This is the one place that says so. What a group merely clips can be drawn apart, clipped each time.
 */
export function isComposited(node: Node): boolean {
  return (
    hasOwnLayer(node) ||
    (node.type === 'group' && !!node.maskEdit) ||
    // The artwork of a pattern is repeated while it is edited.
    (node.type === 'layer' && (!!node.appearance?.length || carries(node, 'pattern'))) ||
    artworkKindOf(node) !== null
  );
}

/** Whether a container is drawn on a layer of its own: what is in it doesn't blend with what lies beneath. */
function hasOwnLayer(node: Node): boolean {
  return (
    (node.opacity ?? 1) < 1 ||
    blendOperation(node.blendMode) !== 'source-over' ||
    !!node.isolate ||
    !!node.knockout ||
    !!node.opacityMask ||
    activeRasterEffects(node) !== null
  );
}

/**
 * The end of the highest artwork above `place` that blends with what lies beneath it: on a picture of its own it would
 * have nothing to blend with.
 */
export function lastBlending(doc: DocumentTree, order: ReadonlyMap<string, number>, place: number): number {
  let last = place;
  doc.walk(node => {
    if (node.hidden) return false;
    if (!blends(node)) return !hasOwnLayer(node);
    let end = node;
    while (end.children?.length) {
      const child = doc.get(end.children[end.children.length - 1]);
      if (!child) break;
      end = child;
    }
    last = Math.max(last, order.get(end.id) ?? last);
    return false;
  });
  return last;
}

/** Reads a field that a feature above this floor keeps on nodes. */
export function carries(node: Node, field: string): boolean {
  return !!(node as unknown as Record<string, unknown>)[field];
}

/** Whether a node, or a fill or stroke of its stack, blends with what lies beneath the node. */
function blends(node: Node): boolean {
  return [node, ...(node.appearance ?? [])].some(each => blendOperation(each.blendMode) !== 'source-over');
}
