import type { Document } from '../../core/document/document';
import type { Paint } from '../../core/document/paint-types';
import { isGradientPaint } from '../model/gradient';
import { repointPaint } from '../model/swatch-link';
import { changeNodePaints, nodePaints } from '../recolor/node-paints';

export function documentPaints(doc: Document): Paint[] {
  return [...doc.nodes.values()].flatMap(nodePaints);
}

/** The ids of the swatches that a paint follows, in itself or in its stops. */
export function linkedSwatchIds(paint: Paint): string[] {
  const own = 'swatchId' in paint && paint.swatchId ? [paint.swatchId] : [];
  return isGradientPaint(paint) ? [...own, ...paint.stops.flatMap(stop => stop.swatchId ?? [])] : own;
}

/** How many objects follow a swatch. */
export function swatchUsageCount(doc: Document, id: string): number {
  let count = 0;
  for (const node of doc.nodes.values())
    if (nodePaints(node).some(paint => linkedSwatchIds(paint).includes(id))) count++;
  return count;
}

/**
 * Repaints everything in the document that is linked to a swatch passing `test`, as `repointPaint` does with one paint.
 * Nodes on which nothing changes keep their records.
 */
export function repointSwatchRefs(
  doc: Document,
  test: (id: string) => boolean,
  paintFor: (id: string) => Paint | null | undefined,
  newId?: string | null,
): void {
  const patches = changeNodePaints(doc.nodes.values(), paint => repointPaint(paint, test, paintFor, newId));
  doc.updateAll(patches);
}
