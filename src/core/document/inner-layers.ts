import { MappedDocument } from './derived-document';
import type { DocumentView } from './document-view';
import type { LayerNode, Node } from './node';

interface Known {
  version: number | undefined;
  view: DocumentView;
}

/**
 * Returns a function that hides all sublayers of a document for which `isLeftOut` is true. It returns the
 * document itself if there are none. Callers have to filter top-level layers themselves.
 */
export function withoutInnerLayers(
  isLeftOut: (layer: LayerNode) => unknown,
): (doc: DocumentView) => DocumentView {
  const views = new WeakMap<DocumentView, Known>();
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

  return doc => {
    const version = doc.nodesVersion;
    let known = views.get(doc);
    if (!known || version === undefined || known.version !== version) {
      known = { version, view: hidesAny(doc) ? new MappedDocument(doc, hide) : doc };
      views.set(doc, known);
    }
    return known.view;
  };
}
