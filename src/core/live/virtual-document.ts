import { DerivedDocument } from '../document/derived-document';
import type { DocumentView, NodeVisitor } from '../document/document-view';
import type { Node } from '../document/node';
import type { GenerationCount } from './generation-count';

/**
 * A document with generated nodes on top. These aren't in any layer: `walk` only visits the document's own
 * nodes.
 */
export class VirtualDocument extends DerivedDocument {
  readonly extra: ReadonlyMap<string, Node>;
  /** Set once all generated nodes have been added, so that values derived from them can be cached. */
  complete = false;
  /** The count of the live object that this view belongs to. */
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

/** Returns a view with the generated nodes, or the document itself if there are none. */
export function virtualDocument(doc: DocumentView, extra: ReadonlyMap<string, Node>): DocumentView {
  return extra.size ? new VirtualDocument(doc, extra) : doc;
}
