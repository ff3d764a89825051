import { boundsVersion } from '../bounds/node-bounds';
import type { Document } from '../document/document';
import type { Node } from '../document/node';

/** Shorter lists aren't divided. */
const SHORTEST = 64;

/**
 * Divides a long list of nodes into stretches. After an edit, only the stretches with a changed node are new
 * arrays, so that values computed from a stretch can be cached by it.
 */
export class NodeStretches {
  private ids: readonly string[] | null = null;
  private stretches: (readonly Node[])[] = [];
  private version = -1;
  private epoch = -1;

  /** `ids` must be in paint order, and a new array whenever a container has changed. */
  of(doc: Document, ids: readonly string[]): readonly (readonly Node[])[] {
    const { version } = doc.nodes;
    const epoch = boundsVersion();
    const isSame = ids === this.ids && epoch === this.epoch;
    if (isSame && version === this.version) return this.stretches;
    const size = Math.max(SHORTEST, Math.ceil(Math.sqrt(ids.length)));
    const stale = isSame && ids.length > size ? this.findStale(doc, ids, size) : null;
    if (!stale) this.stretches = new Array(Math.ceil(ids.length / size));
    for (const i of stale ?? this.stretches.keys())
      this.stretches[i] = ids.slice(i * size, (i + 1) * size).flatMap(id => doc.get(id) ?? []);
    this.ids = ids;
    this.version = version;
    this.epoch = epoch;
    return this.stretches;
  }

  private findStale(doc: Document, ids: readonly string[], size: number): Set<number> | null {
    const changes = doc.nodes.changesSince(this.version);
    if (!changes || changes.length * 4 > ids.length) return null;
    const order = doc.paintOrder();
    return new Set(changes.map(id => Math.floor(placeBefore(order, ids, order.get(id) ?? 0) / size)));
  }
}

/**
 * Returns the index of the last id that is painted at a place or before it: the node at that place, or its
 * container.
 */
function placeBefore(order: ReadonlyMap<string, number>, ids: readonly string[], place: number): number {
  let [from, to] = [0, ids.length];
  while (to - from > 1) {
    const middle = (from + to) >> 1;
    if ((order.get(ids[middle]) ?? 0) <= place) from = middle;
    else to = middle;
  }
  return from;
}
