import type { LayerNode, Node } from './node';

/** Always the same record, so that people who share a drawing without layers don't add one each. */
const LAYER: LayerNode = {
  id: 'l-recovered',
  type: 'layer',
  name: 'Layer 1',
  color: '#4f80ff',
  children: [],
  hidden: false,
  locked: false,
  parent: 'root',
};

/**
 * Adds a layer to a drawing that has none, since it couldn't take new artwork. Returns its id, or null if
 * there was a layer.
 */
export function ensureLayer(nodes: {
  get(id: string): Node | undefined;
  set(id: string, node: Node): unknown;
}): string | null {
  const root = nodes.get('root');
  if (!root?.children || root.children.some(id => nodes.get(id)?.type === 'layer')) return null;
  nodes.set(LAYER.id, LAYER);
  nodes.set('root', { ...root, children: [...root.children, LAYER.id] } as Node);
  return LAYER.id;
}
