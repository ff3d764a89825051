import { clippingPathId } from './clipping-path';
import { childRecords, type DocumentView } from './document-view';
import type { Node } from './node';

/** Tell whether a path only guides other objects, such as the path that a blend follows. */
export const leadingPaths = new Set<(node: Node) => boolean>();

/**
 * Returns the children of a group or layer that are painted: all but its clipping path and paths that only
 * guide others.
 */
export function paintedMembers(doc: DocumentView, container: Node): Node[] {
  const clipping = clippingPathId(container);
  return childRecords(doc, container).filter(node => node.id !== clipping && !onlyLeads(node));
}

/** Whether a path only guides other objects and is never painted with them. */
export function onlyLeads(node: Node): boolean {
  for (const leads of leadingPaths) if (leads(node)) return true;
  return false;
}
