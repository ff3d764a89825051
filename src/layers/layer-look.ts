import { createGroup, createLayer } from '../core/document/create-node';
import type { Document } from '../core/document/document';
import { type LayerLook, lookOfLayer } from '../core/document/layer-look';
import type { LayerNode, NodePatch } from '../core/document/node';

/** What a layer and those around it do to the look of its artwork. Where several say the same, the innermost counts. */
export function lookWithin(doc: Document, layer: LayerNode): LayerLook | null {
  const around = [layer, ...doc.ancestors(layer.id)] as LayerNode[];
  const look: LayerLook = Object.assign({}, ...around.reverse().map(lookOfLayer));
  return Object.keys(look).length ? look : null;
}

/**
 * Has artwork of a layer keep the look that it has there when the layer goes, or when other artwork joins it: what the
 * layer did to all of it passes to a group around it, or to a sublayer where some of it stands in layers.
 */
export function keepLayerLook(doc: Document, layerId: string, artwork: readonly string[]): void {
  const layer = doc.get(layerId) as LayerNode;
  const look = lookOfLayer(layer);
  if (!look) return;
  doc.update(layerId, Object.fromEntries(Object.keys(look).map(key => [key, undefined])) as NodePatch);
  if (!artwork.length) return;
  const { name, color } = layer;
  const holdsLayers = artwork.some(id => doc.get(id)?.type === 'layer');
  const container = holdsLayers ? createLayer(name, color) : createGroup([], { name });
  const { id } = doc.insert({ ...container, ...look }, layerId);
  doc.moveAll(artwork, id);
}
