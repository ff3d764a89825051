import type { LayerNode, Node } from './node';

/** Whoever finds a drawing without layers makes the same one, so that people who share it don't get one each. */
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

/** Gives a drawing a layer if it has none, since it couldn't take new artwork; answers the id of that. */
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
