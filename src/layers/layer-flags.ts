import type { Document } from '../core/document/document';
import { layersInReach } from '../core/document/edited-in-place';
import type { LayerNode } from '../core/document/node';

export type LayerFlag = 'hidden' | 'locked' | 'outline';

/** Returns the top-level layers that contain none of the nodes. */
export function otherTopLayers(doc: Document, ids: readonly string[]): LayerNode[] {
  const own = new Set(ids.map(id => topLayerOf(doc, id)));
  return layersInReach(doc).filter(
    (layer): layer is LayerNode => layer.type === 'layer' && !own.has(layer.id),
  );
}

export function otherLayersAllHave(doc: Document, ids: readonly string[], flag: LayerFlag): boolean {
  const others = otherTopLayers(doc, ids);
  return others.length > 0 && others.every(layer => layer[flag]);
}

export function topLayerOf(doc: Document, id: string): string | null {
  return doc.ancestors(id).at(-1)?.id ?? (doc.root.children.includes(id) ? id : null);
}
