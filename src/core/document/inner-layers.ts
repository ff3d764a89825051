import { MappedDocument } from './derived-document';
import { type DocumentView, untilChanged } from './document-view';
import type { LayerNode, Node } from './node';

/**
 * Returns a function that hides all sublayers of a document for which `isLeftOut` is true. It returns the
 * document itself if there are none. Callers have to filter top-level layers themselves.
 */
export function withoutInnerLayers(
  isLeftOut: (layer: LayerNode) => unknown,
): (doc: DocumentView) => DocumentView {
  const hide = (node: Node): Node =>
    node.type === 'layer' && node.parent !== 'root' && !node.hidden && isLeftOut(node)
      ? { ...node, hidden: true }
      : node;

  const hidesAny = (doc: DocumentView): boolean => {
    let found = false;
    doc.walk(node => {
      found ||= hide(node) !== node;
      return node.type === 'layer' && !found;
    });
    return found;
  };

  return untilChanged(doc => (hidesAny(doc) ? new MappedDocument(doc, hide) : doc));
}
