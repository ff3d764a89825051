import { boundsVersion } from '../bounds/node-bounds';
import type { Document } from '../document/document';

/** Shorter lists are one stretch. */
const SHORTEST = 64;

/**
 * What a long list of nodes comes to, measured in stretches of the list and kept with them: after an edit only the
 * stretches that hold a changed node are looked at again.
 */
export class NodeStretches<Part> {
  private ids: readonly string[] | null = null;
  private parts: Part[] = [];
  private version = -1;
  private epoch = -1;

  /** `ids` are in paint order, and another array as soon as a container has changed. */
  measure(doc: Document, ids: readonly string[], measure: (ids: readonly string[]) => Part): readonly Part[] {
    const { version } = doc.nodes;
    const epoch = boundsVersion();
    const isSame = ids === this.ids && epoch === this.epoch;
    if (isSame && version === this.version) return this.parts;
    const size = Math.max(SHORTEST, Math.ceil(Math.sqrt(ids.length)));
    const stale = isSame && ids.length > size ? this.staleStretches(doc, ids, size) : null;
    if (!stale) this.parts = new Array(Math.ceil(ids.length / size));
    for (const i of stale ?? this.parts.keys()) this.parts[i] = measure(ids.slice(i * size, (i + 1) * size));
    this.ids = ids;
    this.version = version;
    this.epoch = epoch;
    return this.parts;
  }

  private staleStretches(doc: Document, ids: readonly string[], size: number): Set<number> | null {
    const changes = doc.nodes.changesSince(this.version);
    if (!changes || changes.length * 4 > ids.length) return null;
    const order = doc.paintOrder();
    return new Set(changes.map(id => Math.floor(placeBefore(order, ids, order.get(id) ?? 0) / size)));
  }
}

/** The index of the last node that is painted no later than a place: the node at the place, or the one around it. */
function placeBefore(order: ReadonlyMap<string, number>, ids: readonly string[], place: number): number {
  let [from, to] = [0, ids.length];
  while (to - from > 1) {
    const middle = (from + to) >> 1;
    if ((order.get(ids[middle]!) ?? 0) <= place) from = middle;
    else to = middle;
  }
  return from;
}
