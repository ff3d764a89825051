import type { DocumentView } from './document-view';
import type { Node, NodePatch } from './node';

/** The id of the path that clips a group, or null where nothing is clipped. */
export function clippingPathId(node: Node): string | null {
  return (node.type === 'group' && node.clip && node.children.at(-1)) || null;
}

/** Whether a node clips the others of its group, in which it must stay the last one. */
export function clipsItsGroup(doc: DocumentView, id: string): boolean {
  const parent = doc.get(doc.get(id)?.parent ?? '');
  return !!parent && clippingPathId(parent) === id;
}

/** Of a path that clips, only its outline and a plain line are seen: nothing could clip with what these paint. */
export const UNSEEN_OF_CLIPPING_PATHS = {
  appearance: undefined,
  brush: undefined,
  brushPressure: undefined,
  widthProfile: undefined,
} satisfies NodePatch;
