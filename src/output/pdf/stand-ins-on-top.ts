import { overprintsIn } from '../../color/separations/own-inks';
import { spotSwatches } from '../../color/separations/spot-inks';
import { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';

/**
 * The artwork of a file in which process inks stand in for all spot inks. What overprints in one comes on top of the inks
 * beneath, as a varnish does, instead of taking the place of the same inks.
 */
export function withStandInsOnTop(doc: Document): Document {
  const spots = new Set(spotSwatches(doc).map(({ id }) => id));
  const isOnTop = (node: Node): boolean =>
    (node.blendMode ?? 'normal') === 'normal' &&
    overprintsIn(node, ({ swatchId }) => !!swatchId && spots.has(swatchId));
  const nodes = [...doc.nodes.values()].filter(isOnTop);
  if (!nodes.length) return doc;
  const copy = new Document();
  for (const [id, node] of doc.nodes) copy.nodes.set(id, node);
  for (const [id, asset] of doc.assets) copy.assets.set(id, asset);
  for (const node of nodes) {
    const look = { blendMode: 'multiply', overprintFill: undefined, overprintStroke: undefined } as const;
    copy.nodes.set(node.id, { ...node, ...look } as Node);
  }
  return copy;
}
