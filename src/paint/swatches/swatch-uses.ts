import type { Document } from '../../core/document/document';
import type { Node, NodePatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { TextRun } from '../../core/document/text-types';
import { appearancePaints, mapAppearancePaints } from '../../core/live/appearance';
import { isGradientPaint } from '../model/gradient';
import { repointPaint } from '../model/swatch-link';

/** Every paint that a node carries: its own two, those of its text ranges and those of its appearance stack. */
export function nodePaints(node: Node): Paint[] {
  const runs = node.type === 'text' ? (node.runs ?? []).flatMap(run => [run.fill, run.stroke]) : [];
  return [node.fill, node.stroke, ...runs, ...appearancePaints(node)].filter(paint => !!paint);
}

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
  const repoint = <P extends Paint | null | undefined>(paint: P): P =>
    paint ? (repointPaint(paint, test, paintFor, newId) as P) : paint;
  for (const node of [...doc.nodes.values()]) {
    const patch: NodePatch = {};
    const appearance = node.appearance?.length && mapAppearancePaints(node, repoint);
    if (appearance) patch.appearance = appearance;
    if (node.type === 'path' || node.type === 'compound' || node.type === 'text') {
      const [fill, stroke] = [repoint(node.fill), repoint(node.stroke)];
      if (fill !== node.fill) patch.fill = fill;
      if (stroke !== node.stroke) patch.stroke = stroke;
      const old = node.type === 'text' ? node.runs : undefined;
      const runs = old?.map(run => repointRun(run, repoint));
      if (runs?.some((run, i) => run !== old![i])) patch.runs = runs;
    }
    if (Object.keys(patch).length) doc.update(node.id, patch);
  }
}

function repointRun(run: TextRun, repoint: <P extends Paint | null | undefined>(paint: P) => P): TextRun {
  const [fill, stroke] = [repoint(run.fill), repoint(run.stroke)];
  if (fill === run.fill && stroke === run.stroke) return run;
  return { ...run, ...(fill !== run.fill && { fill }), ...(stroke !== run.stroke && { stroke }) };
}
