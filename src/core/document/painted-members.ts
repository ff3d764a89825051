import { clippingPathId } from './clipping-path';
import { childRecords, type DocumentView } from './document-view';
import type { Node } from './node';

/** Features tell here which of their paths only lead other objects, as the one does that a blend follows. */
export const leadingPaths = new Set<(node: Node) => boolean>();

/** What of a group or layer is painted with it: neither the path that clips it nor one that only leads the others. */
export function paintedMembers(doc: DocumentView, container: Node): Node[] {
  const clipping = clippingPathId(container);
  return childRecords(doc, container).filter(node => node.id !== clipping && !onlyLeads(node));
}

/** Whether a path is there for other objects alone, and never painted with them. */
export function onlyLeads(node: Node): boolean {
  for (const leads of leadingPaths) if (leads(node)) return true;
  return false;
}
