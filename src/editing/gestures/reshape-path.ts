import type { Document } from '../../core/document/document';
import type { NodePatch, PathNode } from '../../core/document/node';
import type { Anchor } from '../../core/geometry/types';
import { reshapedText } from '../../engines/type/layout/editable-path';

/**
 * Replaces the anchors of a path, which is then no longer a live shape. For the path of a text, updates the
 * text. Must run inside a transaction.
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
