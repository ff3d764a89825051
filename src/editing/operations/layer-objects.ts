import type { DocumentView } from '../../core/document/document-view';
import { leftOut } from '../../core/document/edited-in-place';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/**
 * The objects right in a container and in the layers within it, bottom to top. A sublayer is no object, it only holds
 * some: whoever means "all objects" of a layer asks here. `opens` says of which sublayers they count, mostly of all.
 */
export function objectsIn(
  doc: DocumentView,
  container: Node,
  opens: (layer: Node) => boolean = () => true,
): Node[] {
  const objects: Node[] = [];
  const collect = ({ children }: Node): void => {
    for (const id of children ?? []) {
      const node = doc.get(id);
      if (node?.type !== 'layer') node && objects.push(node);
      else if (opens(node)) collect(node);
    }
  };
  collect(container);
  return objects;
}

/** Whether a node itself is neither hidden nor locked. */
export const isFree = ({ hidden, locked }: Node): boolean => !hidden && !locked;

/** Those that can be selected, of a layer and its sublayers: what somebody means who selects the layer. */
export function freeObjectsIn(doc: DocumentView, layer: Node): Node[] {
  return objectsIn(doc, layer, isFree).filter(isFree);
}

/**
 * What commands for "all" and "others" are about: the objects right in the layers and sublayers that are neither hidden
 * nor locked, or right in what is isolated. The objects themselves may be either.
 */
export function objectsInReach({ doc, isolation }: Editor): Node[] {
  const absent = leftOut(doc);
  const opens = (node: Node) => isFree(node) && !absent.has(node.id);
  const isolated = isolation ? doc.get(isolation) : undefined;
  if (isolated && !isFree(isolated)) return [];
  return objectsIn(doc, isolated ?? doc.root, opens).filter(({ id }) => !absent.has(id));
}
