import { createLayer } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import type { LayerNode, Node } from '../core/document/node';
import { LAYER_COLORS } from '../core/document/node-defaults';

/** Returns the first unused name "Layer <number>". */
export function nextLayerName(doc: Document): string {
  const names = new Set(allLayers(doc).map(layer => layer.name));
  for (let k = 1; ; k++) if (!names.has(`Layer ${k}`)) return `Layer ${k}`;
}

/** Returns the first unused layer color. If all are used, they repeat. */
function nextLayerColor(doc: Document): string {
  const used = new Set(allLayers(doc).map(layer => layer.color));
  return LAYER_COLORS.find(color => !used.has(color)) ?? LAYER_COLORS[used.size % LAYER_COLORS.length];
}

/** Adds a layer at an index of its parent, by default on top. */
export function insertNewLayer(
  doc: Document,
  parentId: string,
  index?: number,
  { name, ...fields }: Partial<LayerNode> = {},
): LayerNode {
  const layer = createLayer(name || nextLayerName(doc), nextLayerColor(doc));
  return doc.insert({ ...layer, ...fields }, parentId, index) as LayerNode;
}

function allLayers(doc: Document): LayerNode[] {
  const layers: LayerNode[] = [];
  const collect = (children: readonly Node[]): void => {
    for (const child of children) {
      if (child.type !== 'layer') continue;
      layers.push(child);
      collect(doc.children(child.id));
    }
  };
  collect(doc.layers);
  return layers;
}
