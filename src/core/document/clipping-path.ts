import type { DocumentView } from './document-view';
import type { Node, NodePatch } from './node';

/** Returns the id of the path that clips a group, or null if none does. */
export function clippingPathId(node: Node): string | null {
  return (node.type === 'group' && node.clip && node.children.at(-1)) || null;
}

/** Whether a node is the clipping path of its group. It must stay the last child. */
export function clipsItsGroup(doc: DocumentView, id: string): boolean {
  const parent = doc.get(doc.get(id)?.parent ?? '');
  return !!parent && clippingPathId(parent) === id;
}

/** Removes what a clipping path can't have: it clips by its outline alone and shows only a plain stroke. */
export const UNSEEN_OF_CLIPPING_PATHS = {
  appearance: undefined,
  brush: undefined,
  brushPressure: undefined,
  widthProfile: undefined,
} satisfies NodePatch;
