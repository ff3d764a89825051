import { DerivedDocument } from '../document/derived-document';
import type { DocumentView, NodeVisitor } from '../document/document-view';
import type { Node } from '../document/node';
import type { GenerationCount } from './generation-count';

/** A document with generated nodes laid over it. They stand in no layer: `walk` visits the document's own nodes. */
export class VirtualDocument extends DerivedDocument {
  readonly extra: ReadonlyMap<string, Node>;
  /** Set once the generated nodes are complete, so that what is derived from them can be kept. */
  complete = false;
  /** What the live object has generated that this document belongs to. */
  count: GenerationCount | null = null;

  constructor(base: DocumentView, extra: ReadonlyMap<string, Node>) {
    super(base);
    this.extra = extra;
  }

  override get nodesVersion(): number | undefined {
    return this.complete ? this.base.nodesVersion : undefined;
  }

  get(id: string): Node | undefined {
    return this.extra.get(id) ?? this.base.get(id);
  }

  override has(id: string): boolean {
    return this.extra.has(id) || this.base.has(id);
  }

  override walk(visitor: NodeVisitor, startId?: string, depth?: number): void {
    this.base.walk(visitor, startId, depth);
  }
}

/** The document itself when there is nothing to lay over it. */
export function virtualDocument(doc: DocumentView, extra: ReadonlyMap<string, Node>): DocumentView {
  return extra.size ? new VirtualDocument(doc, extra) : doc;
}
