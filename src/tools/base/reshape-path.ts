import type { Document } from '../../core/document/document';
import type { NodePatch, PathNode } from '../../core/document/node';
import type { Anchor } from '../../core/geometry/types';

/** Gives a path other anchors, inside a transaction; it is no longer the live shape that it may have been. */
export function reshapePath(
  doc: Document,
  { id, shape }: Pick<PathNode, 'id' | 'shape'>,
  anchors: Anchor[],
  patch: NodePatch = {},
): void {
  doc.update(id, { anchors, ...patch, ...(shape && { shape: undefined }) });
}
