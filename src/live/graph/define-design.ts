import { geometricBounds } from '../../core/bounds/node-bounds';
import { unionRect } from '../../core/bounds/rects';
import { copySubtrees } from '../../core/document/copy-subtrees';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { Node } from '../../core/document/node';
import type { Rect } from '../../core/geometry/types';
import { expandLiveToNodes } from '../../core/live/expand-live';
import { isPlainGroup } from '../../core/live/live-kinds';
import { virtualDocument } from '../../core/live/virtual-document';
import { type GraphDesign, graphDesigns } from './graph-designs';

const PLAIN_TYPES = new Set(['path', 'compound', 'text', 'image']);
/** Live objects may be nested; each level is expanded separately. */
const MOST_EXPANSIONS = 16;

/** Saves copies of objects as a design; null if they have no bounds. Must run inside a transaction. */
export function defineGraphDesign(doc: Document, ids: readonly string[], name: string): GraphDesign | null {
  const objects = doc.sortByPaintOrder(ids).map(id => doc.get(id)!);
  const bounds = objects.reduce<Rect | null>((all, node) => unionRect(all, geometricBounds(doc, node)), null);
  if (!bounds) return null;
  const root = newId('gd');
  const nodes: Node[] = [];
  const children = objects.flatMap(node => collect(doc, node, root, nodes) ?? []);
  const group = createGroup(children, { id: root });
  const design = { id: newId('gd'), name, root, nodes: [group, ...nodes], bounds };
  doc.updateRoot({ graphDesigns: [...graphDesigns(doc), design] });
  return design;
}

/** Adds a node and its descendants to `nodes`. Expands live objects, because designs get distorted. */
function collect(view: DocumentView, node: Node, parent: string, nodes: Node[], depth = 0): string | null {
  if (!PLAIN_TYPES.has(node.type) && !isPlainGroup(node)) {
    if (depth > MOST_EXPANSIONS) return null;
    const [copy] = copySubtrees([expandLiveToNodes(view, node)]);
    const made = new Map([copy.node, ...copy.descendants].map(each => [each.id, each]));
    return collect(virtualDocument(view, made), copy.node, parent, nodes, depth + 1);
  }
  const at = nodes.push(node) - 1;
  const children = node.children?.flatMap(id => {
    const child = view.get(id);
    return (child && collect(view, child, node.id, nodes, depth)) ?? [];
  });
  nodes[at] = { ...node, parent, ...(children && { children }) } as Node;
  return node.id;
}
