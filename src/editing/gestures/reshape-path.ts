import type { Document } from '../../core/document/document';
import type { NodePatch, PathNode } from '../../core/document/node';
import type { Anchor } from '../../core/geometry/types';
import { reshapedText } from '../../engines/type/layout/editable-path';

/**
 * Gives a path other anchors, inside a transaction; it is no longer the live shape that it may have been. The path that
 * a text follows or fills changes in its text.
 */
export function reshapePath(
  doc: Document,
  { id, shape }: Pick<PathNode, 'id' | 'shape'>,
  anchors: Anchor[],
  patch: NodePatch = {},
): void {
  const node = doc.get(id);
  if (node?.type === 'text') doc.update(id, reshapedText(node, anchors));
  else doc.update(id, { anchors, ...patch, ...(shape && { shape: undefined }) });
}
