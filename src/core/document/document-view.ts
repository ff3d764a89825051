import type { Document } from './document';
import type { Artboard, Asset, Node, RootRecord, TextNode } from './node';

/** Called with a node and its depth; answering false skips the node's children. */
export type NodeVisitor = (node: Node, depth: number) => unknown;

/**
 * What drawing, bounds, live generators and exporters read. A document is one; so are views of a part of it,
 * of one plate, or of generated artwork laid over it. Whoever only reads takes this, never the class.
 */
export interface DocumentView {
  readonly root: RootRecord;
  readonly name: string;
  readonly artboards: Artboard[];
  readonly assets: ReadonlyMap<string, Asset>;
  /** Rises with every change of a node, so that what is derived from many nodes can be kept; absent if unknown. */
  readonly nodesVersion?: number;
  get(id: string): Node | undefined;
  has(id: string): boolean;
  walk(visitor: NodeVisitor, startId?: string, depth?: number): void;
}

/** The records of a node's children, bottom to top, without those that the view doesn't have. */
export function childRecords(doc: DocumentView, node: Node | null | undefined): Node[] {
  const records: Node[] = [];
  for (const id of node?.children ?? []) {
    const child = doc.get(id);
    if (child) records.push(child);
  }
  return records;
}

/**
 * Visits all records that the document draws: what stands on the layers, and the art of symbols, which stands outside of
 * them. For changes and questions that mean the whole document; what people select or click stands on layers.
 */
export function walkArtwork(doc: DocumentView, visitor: NodeVisitor): void {
  doc.walk(visitor);
  for (const symbol of doc.get('symbols')?.children ?? []) doc.walk(visitor, symbol);
}

/** A place beside the drawing in which documents keep artwork that they show, such as the tiles of patterns. */
export interface ArtworkPlace {
  /** What a document has there, as documents of their own. Output waits for its fonts and effects as for those of the drawing. */
  views(doc: DocumentView): readonly DocumentView[];
  /** Hands each piece to `change` as a document, and keeps what comes of it; inside a transaction. */
  edit(doc: Document, change: (piece: Document) => void): void;
}

export const artworkElsewhere = new Set<ArtworkPlace>();

export function documentsElsewhere(doc: DocumentView): DocumentView[] {
  return [...artworkElsewhere].flatMap(place => place.views(doc));
}

/** Makes a change that means the whole document in the drawing, in symbols and in all other places. */
export function changeEverywhere(doc: Document, change: (piece: Document) => void): void {
  change(doc);
  for (const place of artworkElsewhere) place.edit(doc, change);
}

/** Every record that a document shows, hidden ones and those in opacity masks included. */
export function shownNodes(doc: DocumentView): Node[] {
  const nodes: Node[] = [];
  const collect = (node: Node): void => {
    nodes.push(node);
    node.opacityMask?.art.nodes.forEach(collect);
  };
  walkArtwork(doc, collect);
  for (const view of documentsElsewhere(doc)) view.walk(collect);
  return nodes;
}

export function textNodes(doc: DocumentView): TextNode[] {
  return shownNodes(doc).filter(node => node.type === 'text');
}
