import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import { changeNodePaints, type PaintChange } from '../../engines/paint/node-paints';
import { GRAPH_DESIGN_KIND, type GraphDesign, graphDesigns } from './graph-designs';
import { isGraph } from './graph-record';
import { legendKeys, updateGraph } from './legend-keys';

/**
 * Gives the series whose legend keys are among these nodes recoloured copies of their designs, since other graphs may draw
 * them, too. Inside a transaction.
 */
export function recolorDesigns(doc: Document, nodes: readonly Node[], change: PaintChange): void {
  const copies = new Map<string, string>();
  const copyOf = (id: string): string => {
    const known = copies.get(id);
    if (known) return known;
    copies.set(id, id);
    const design = graphDesigns(doc).find(each => each.id === id);
    const patches = changeNodePaints(design?.nodes ?? [], change);
    if (!design || !patches.size) return id;
    const nodes = design.nodes.map(node => ({ ...node, ...patches.get(node.id) }) as Node);
    const copy: GraphDesign = { ...design, id: newId('gd'), nodes };
    copies.set(id, GRAPH_DESIGN_KIND.add(doc, copy));
    return copies.get(id)!;
  };
  for (const { id, parent, graphKey } of nodes) {
    const graph = graphKey === undefined ? undefined : doc.get(parent!);
    if (!isGraph(graph)) continue;
    const { options } = graph.live;
    const [number] = [...legendKeys(doc, graph)].find(([, key]) => key.id === id) ?? [];
    const { column, marker } = (number !== undefined && options?.series?.[number]) || {};
    const own = {
      ...(column && { column: { ...column, design: copyOf(column.design) } }),
      ...(marker && { marker: { ...marker, design: copyOf(marker.design) } }),
    };
    if (own.column?.design === column?.design && own.marker?.design === marker?.design) continue;
    updateGraph(doc, graph.id, { options: { ...options, series: { ...options!.series, [number!]: own } } });
  }
}
