import type { DocumentView } from '../../core/document/document-view';
import { leftOut } from '../../core/document/edited-in-place';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';

/**
 * Returns the objects directly in a container and in its sublayers, bottom to top. Use this for "all objects"
 * of a layer: a sublayer is not an object. `opens` decides which sublayers are included, by default all.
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

/** Returns true if the node itself is neither hidden nor locked. */
export const isFree = ({ hidden, locked }: Node): boolean => !hidden && !locked;

/** Returns the selectable objects of a layer and its sublayers. */
export function freeObjectsIn(doc: DocumentView, layer: Node): Node[] {
  return objectsIn(doc, layer, isFree).filter(isFree);
}

/**
 * Returns the objects that commands for "all" and "others" apply to: those directly in visible, unlocked
 * layers, or in the isolated object. The objects themselves may be hidden or locked.
 */
export function objectsInReach({ doc, isolation }: Editor): Node[] {
  const absent = leftOut(doc);
  const opens = (node: Node) => isFree(node) && !absent.has(node.id);
  const isolated = isolation ? doc.get(isolation) : undefined;
  if (isolated && !isFree(isolated)) return [];
  return objectsIn(doc, isolated ?? doc.root, opens).filter(({ id }) => !absent.has(id));
}
