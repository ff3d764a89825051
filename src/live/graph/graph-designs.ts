import { defineKind, freeName } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { type DocumentView, documentsElsewhere, walkArtwork } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { editedArt, type PatternSwatch } from '../../engines/paint/pattern-definitions';
import { isGraph } from './graph-record';

/** Artwork that graphs draw in place of bars and markers. It has copies of its own: what it was made from can go. */
export interface GraphDesign {
  id: string;
  name: string;
  /** The group that holds all of it, the first of the nodes. */
  root: string;
  nodes: Node[];
  /** What it covers, strokes not counted. */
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

/** Designs go along with the graphs that use them. */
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

/** Changes the artwork of all designs, inside a transaction. */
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
  const taken = new Set(graphDesigns(doc).map(({ name }) => name));
  let number = 1;
  while (taken.has(`Design ${number}`)) number++;
  return `Design ${number}`;
}

/** The designs that no graph of the document draws, be it on a layer, in a symbol or in a pattern. */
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
