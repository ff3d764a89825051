import type { Document } from './document';
import type { Artboard, Asset, Node, RootRecord, TextNode } from './node';

/** Called with a node and its depth. Returning false skips the node's children. */
export type NodeVisitor = (node: Node, depth: number) => unknown;

/**
 * The read-only interface of a document, for drawing, bounds, live generators and exporters. Other
 * implementations show a part of a document, a single plate, or generated artwork. Code that only reads
 * should take this instead of `Document`.
 */
export interface DocumentView {
  readonly root: RootRecord;
  readonly name: string;
  readonly artboards: Artboard[];
  readonly assets: ReadonlyMap<string, Asset>;
  /**
   * Rises with every change of a node, so that values derived from many nodes can be cached. Absent if
   * unknown.
   */
  readonly nodesVersion?: number;
  get(id: string): Node | undefined;
  has(id: string): boolean;
  walk(visitor: NodeVisitor, startId?: string, depth?: number): void;
}

/** Returns a function that computes a value from the nodes of a document, cached until a node changes. */
export function untilChanged<D extends DocumentView, T>(compute: (doc: D) => T): (doc: D) => T {
  const known = new WeakMap<D, { version: number | undefined; value: T }>();
  return doc => {
    const version = doc.nodesVersion;
    let last = known.get(doc);
    if (!last || version === undefined || last.version !== version)
      known.set(doc, (last = { version, value: compute(doc) }));
    return last.value;
  };
}

/** Returns the child nodes from bottom to top, without those missing from the view. */
export function childRecords(doc: DocumentView, node: Node | null | undefined): Node[] {
  const records: Node[] = [];
  for (const id of node?.children ?? []) {
    const child = doc.get(id);
    if (child) records.push(child);
  }
  return records;
}

/**
 * Visits the artwork on all layers and the artwork of symbols, which lies outside the layers. Use it for
 * changes and queries that concern the whole document. What users select or click is always on a layer.
 */
export function walkArtwork(doc: DocumentView, visitor: NodeVisitor): void {
  doc.walk(visitor);
  for (const symbol of doc.get('symbols')?.children ?? []) doc.walk(visitor, symbol);
}

/** A place outside the node tree where documents keep artwork, such as the tiles of patterns. */
export interface ArtworkPlace {
  /** Returns the artwork as separate documents. Output waits for their fonts and effects, too. */
  views(doc: DocumentView): readonly DocumentView[];
  /**
   * Passes each piece of artwork to `change` as a document and stores the result. Must run inside a
   * transaction.
   */
  edit(doc: Document, change: (piece: Document) => void): void;
}

export const artworkElsewhere = new Set<ArtworkPlace>();

export function documentsElsewhere(doc: DocumentView): DocumentView[] {
  return [...artworkElsewhere].flatMap(place => place.views(doc));
}

/** Applies a change to the document and to all artwork kept elsewhere. */
export function changeEverywhere(doc: Document, change: (piece: Document) => void): void {
  change(doc);
  for (const place of artworkElsewhere) place.edit(doc, change);
}

/** Returns all nodes that a document shows, including hidden ones and those in opacity masks. */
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
