import type { Document } from '../core/document/document';
import type { Node } from '../core/document/node';
import type { VersionedSet } from '../core/document/versioned';
import { displayName } from '../core/live/display-name';
import { findRows, LayerRows, listRows, type RowOptions } from './layer-rows';

export interface RowRequest extends RowOptions {
  expanded: VersionedSet<string>;
  /** In lower case. Empty without a search. */
  filter: string;
}

/** The longest time in milliseconds that a search may block the page. */
const SLICE = 8;

/** Keeps the list of rows up to date. It is recomputed only if a change can affect it. */
export class LayerRowSource {
  readonly rows = new LayerRows();
  private readonly onFound: () => void;
  private doc: Document | null = null;
  private request: RowRequest | null = null;
  private key = '';
  private version = -1;
  private search: Generator<void, void> | null = null;

  /** `onFound` is called when a search ends that took longer than its `update`. */
  constructor(onFound: () => void) {
    this.onFound = onFound;
  }

  update(doc: Document | null, request: RowRequest): void {
    const { expanded, filter, layersOnly, isolation } = request;
    const key = [filter ? '' : expanded.version, layersOnly, isolation, filter].join('\n');
    const isSame = doc === this.doc && key === this.key;
    // Let a running search finish. Otherwise, constant edits would restart it forever.
    if (isSame && (this.search || !doc || this.isCurrent(doc, filter))) return;
    this.doc = doc;
    this.key = key;
    this.request = request;
    this.start();
  }

  private start(): void {
    const { doc, request, rows } = this;
    this.search = null;
    if (!doc || !request) {
      rows.clear();
      return;
    }
    const { filter } = request;
    this.version = doc.nodes.version;
    if (!filter) {
      listRows(rows, doc, request.expanded, request);
      return;
    }
    const matches = (node: Node) => displayName(node).toLowerCase().includes(filter);
    this.search = findRows(rows, doc, matches, request);
    this.work(this.search);
  }

  /** Returns whether the search has finished. */
  private work(search: Generator<void, void>): boolean {
    const end = performance.now() + SLICE;
    while (performance.now() < end) {
      if (!search.next().done) continue;
      this.search = null;
      return true;
    }
    setTimeout(() => {
      if (search !== this.search || !this.work(search)) return;
      // Names may have changed during the search.
      if (this.doc?.nodes.version !== this.version) this.start();
      this.onFound();
    });
    return false;
  }

  /**
   * Returns whether the rows are still valid. Changes of objects without children don't affect them, but a
   * search also depends on names.
   */
  private isCurrent(doc: Document, filter: string): boolean {
    if (doc.nodes.version === this.version) return true;
    const changes = filter ? null : doc.nodes.changesSince(this.version);
    if (!changes?.every(id => doc.has(id) && !doc.get(id)!.children)) return false;
    this.version = doc.nodes.version;
    return true;
  }
}
