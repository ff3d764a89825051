import { defineKind, freeName } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { type DocumentView, documentsElsewhere, walkArtwork } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { editedArt, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { isGraph } from './graph-record';

/** Artwork that replaces the bars or markers of a graph. It is a copy of the original objects. */
export interface GraphDesign {
  id: string;
  name: string;
  /** The id of the group that contains the artwork; always the first of `nodes`. */
  root: string;
  nodes: Node[];
  /** The bounding box without strokes. */
  bounds: Rect;
}

declare module '../../core/document/node' {
  interface RootRecord {
    graphDesigns?: readonly GraphDesign[];
  }
}

declare module '../../core/document/definitions' {
  interface Needs {
    graphDesigns?: readonly GraphDesign[];
  }
}

export const graphDesigns = (doc: DocumentView): readonly GraphDesign[] => doc.root.graphDesigns ?? [];

/** Copies designs to other documents together with the graphs that use them. */
export const GRAPH_DESIGN_KIND = defineKind<GraphDesign>({
  key: 'graphDesigns',
  list: graphDesigns,
  add(doc, given) {
    const designs = graphDesigns(doc);
    doc.updateRoot({ graphDesigns: [...designs, { ...given, name: freeName(given.name, designs) }] });
    return given.id;
  },
});

export const artOfDesign = ({ root, nodes }: GraphDesign): PatternSwatch['art'] => ({ roots: [root], nodes });

/** Applies a change to the artwork of all designs. Must run inside a transaction. */
export function editDesigns(doc: Document, change: (piece: Document) => void): void {
  const before = graphDesigns(doc);
  const after = before.map(design => {
    const art = artOfDesign(design);
    const edited = editedArt(doc, art, change);
    return edited === art ? design : { ...design, nodes: edited.nodes };
  });
  if (after.some((design, i) => design !== before[i])) doc.updateRoot({ graphDesigns: after });
}

export function nextGraphDesignName(doc: DocumentView): string {
  return freeName('Design 1', graphDesigns(doc));
}

/** Returns the designs that no graph uses, including graphs in symbols and patterns. */
export function unusedGraphDesigns(doc: DocumentView): GraphDesign[] {
  const used = new Set<string | undefined>();
  const collect = (node: Node) => {
    if (!isGraph(node)) return;
    for (const { column, marker } of Object.values(node.live.options?.series ?? {}))
      used.add(column?.design).add(marker?.design);
  };
  walkArtwork(doc, collect);
  for (const view of documentsElsewhere(doc)) view.walk(collect);
  return graphDesigns(doc).filter(({ id }) => !used.has(id));
}
