import type { Document } from '../../core/document/document';
import { changeEverywhere, documentsElsewhere } from '../../core/document/document-view';
import type { Node, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { isGradientPaint } from './gradient';
import { changeNodePaints, nodePaints, type PaintChange } from './node-paints';
import { type LinkChange, repointPaint } from './swatch-link';

/** Returns all paints of a document, including those in patterns. */
export function documentPaints(doc: Document): Paint[] {
  return [...paintedNodes(doc)].flatMap(nodePaints);
}

/** Yields all nodes except members of compound paths, whose own paints are never visible. */
function* paintedNodes(doc: Document): Iterable<Node> {
  for (const node of doc.nodes.values())
    if (!node.parent || doc.nodes.get(node.parent)?.type !== 'compound') yield node;
  for (const view of documentsElsewhere(doc)) {
    const nodes: Node[] = [];
    view.walk(node => {
      nodes.push(node);
      return node.type !== 'compound';
    });
    yield* nodes;
  }
}

/** Returns the ids of swatches to which a paint or its stops are linked. */
export function linkedSwatchIds(paint: Paint): string[] {
  const own = 'swatchId' in paint && paint.swatchId ? [paint.swatchId] : [];
  return isGradientPaint(paint) ? [...own, ...paint.stops.flatMap(({ swatchId }) => swatchId ?? [])] : own;
}

/** Returns the number of objects linked to a swatch. */
export function swatchUsageCount(doc: Document, id: string): number {
  let count = 0;
  for (const node of paintedNodes(doc))
    if (nodePaints(node).some(paint => linkedSwatchIds(paint).includes(id))) count++;
  return count;
}

/**
 * Calls `repointPaint` for everything in the document. Unchanged nodes and those in `except` keep their
 * records.
 */
export function repointSwatchRefs(doc: Document, change: LinkChange, except?: ReadonlySet<string>): void {
  const follow = (paint: Paint) => repointPaint(paint, change);
  changeEverywhere(doc, piece => {
    const nodes = [...piece.nodes.values()];
    piece.updateAll(withMasks(except?.size ? nodes.filter(({ id }) => !except.has(id)) : nodes, follow));
  });
  // Gradients in the swatch list may have stops that are linked to other swatches.
  const swatches = doc.root.swatches.map(swatch => {
    const paint = swatch.paint && follow(swatch.paint);
    return paint === swatch.paint ? swatch : { ...swatch, paint };
  });
  if (swatches.some((swatch, i) => swatch !== doc.root.swatches[i])) doc.updateRoot({ swatches });
}

/** Changes the paints of nodes and of their masks, which may be released later. Returns patches. */
function withMasks(nodes: readonly Node[], change: PaintChange): Map<string, NodePatch> {
  const patches = changeNodePaints(nodes, change);
  for (const { id, opacityMask } of nodes) {
    if (!opacityMask) continue;
    const { art } = opacityMask;
    const changed = withMasks(art.nodes, change);
    if (!changed.size) continue;
    const artNodes = art.nodes.map(node => {
      const patch = changed.get(node.id);
      return patch ? ({ ...node, ...patch } as Node) : node;
    });
    patches.set(id, {
      ...patches.get(id),
      opacityMask: { ...opacityMask, art: { ...art, nodes: artNodes } },
    });
  }
  return patches;
}
