import { createGroup, createLayer } from './create-node';
import type { Document } from './document';
import { atRest } from './documents-at-rest';
import type { LayerNode, Node, NodePatch } from './node';

/** What a layer can do to all of its artwork together. */
export type LayerLook = Pick<
  LayerNode,
  | 'appearance'
  | 'blendMode'
  | 'effects'
  | 'isolate'
  | 'knockout'
  | 'knockoutShape'
  | 'opacity'
  | 'opacityMask'
>;

/** What a layer does to the look of its artwork, such as the lines around all of it; null when that is nothing. */
export function lookOfLayer(layer: LayerLook): LayerLook | null {
  const { appearance, blendMode, effects, isolate, knockout, knockoutShape, opacity, opacityMask } = layer;
  const look: LayerLook = {
    ...(appearance?.length && { appearance }),
    ...(effects?.length && { effects }),
    ...(blendMode && blendMode !== 'normal' && { blendMode }),
    ...(opacity !== undefined && opacity !== 1 && { opacity }),
    ...(isolate && { isolate }),
    ...(knockout && { knockout, knockoutShape }),
    ...(opacityMask && { opacityMask }),
  };
  return Object.keys(look).length ? look : null;
}

/** What a layer and those around it do to the look of its artwork. Where several say the same, the innermost counts. */
export function lookWithin(doc: Document, layer: LayerNode): LayerLook | null {
  const around = [layer, ...doc.ancestors(layer.id)] as LayerNode[];
  const look: LayerLook = Object.assign({}, ...around.reverse().map(lookOfLayer));
  return Object.keys(look).length ? look : null;
}

/**
 * Has artwork of a layer keep the look that it has there when the layer goes, or when other artwork joins it: what the
 * layer did to all of it passes to a group around it, or to a sublayer where some of it stands in layers. Answers its id.
 */
export function keepLayerLook(doc: Document, layerId: string, artwork: readonly string[]): string | null {
  const layer = doc.get(layerId) as LayerNode;
  const look = lookOfLayer(layer);
  if (!look) return null;
  doc.update(layerId, Object.fromEntries(Object.keys(look).map(key => [key, undefined])) as NodePatch);
  if (!artwork.length) return null;
  const { name, color } = layer;
  const holdsLayers = artwork.some(id => doc.get(id)?.type === 'layer');
  const container = holdsLayers ? createLayer(name, color) : createGroup([], { name });
  const { id } = doc.insert({ ...container, ...look }, layerId);
  doc.moveAll(artwork, id);
  return id;
}

/** Takes what has the look of a layer already out of it. */
export function moveAboveLayer(doc: Document, id: string, layer: Node): void {
  const parent = doc.parentOf(layer.id)!;
  const place = parent.children!.indexOf(layer.id) + 1;
  if (parent.type === 'layer') doc.move(id, parent.id, place);
  else doc.move(id, doc.addLayer('', place).id);
}

/** The layers that fade or change some of these objects but not all of them, the innermost first. */
export function partingLayers(doc: Document, ids: readonly string[]): string[] {
  const around = new Set(ids.flatMap(id => doc.ancestors(id)));
  return [...around]
    .filter(({ id, type }) => type === 'layer' && !ids.every(each => doc.isAncestor(id, each)))
    .filter(layer => lookOfLayer(layer as LayerNode))
    .sort((a, b) => doc.ancestors(b.id).length - doc.ancestors(a.id).length)
    .map(({ id }) => id);
}

/**
 * Runs work on objects that are to become one, as they are seen. Where layers do something to a part of them, it gets a copy
 * of the document in which groups do that.
 */
export async function seenTogether<T>(
  doc: Document,
  ids: readonly string[],
  work: (doc: Document, ids: readonly string[]) => Promise<T>,
): Promise<T> {
  const layers = partingLayers(doc, ids);
  if (!layers.length) return work(doc, ids);
  return atRest(doc, still => {
    let together = ids;
    still.transact('Group', () => {
      for (const layer of layers) {
        const inside = together.filter(id => still.isAncestor(layer, id));
        const group = keepLayerLook(still, layer, inside)!;
        together = together.flatMap(id => (id === inside[0] ? group : inside.includes(id) ? [] : id));
      }
    });
    return work(still, together);
  });
}
