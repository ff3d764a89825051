import { MappedDocument } from './derived-document';
import type { DocumentView } from './document-view';
import type { LayerNode, Node } from './node';

interface Known {
  version: number | undefined;
  view: DocumentView;
}

/**
 * Gives a function that answers a document without those of its sublayers that are to be left out; mostly the document
 * itself. Layers that stand in no other one are the concern of whoever lists them.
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
