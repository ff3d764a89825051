import { createGroup, createLayer } from './create-node';
import type { Document } from './document';
import { atRest } from './documents-at-rest';
import type { LayerNode, Node, NodePatch } from './node';

/** Layer settings that change the look of all its artwork together. */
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

/** Returns the settings by which a layer changes the look of its artwork, or null if there are none. */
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

/** Like `lookOfLayer`, including all layers around it. Inner layers override outer ones. */
export function lookWithin(doc: Document, layer: LayerNode): LayerLook | null {
  const around = [layer, ...doc.ancestors(layer.id)] as LayerNode[];
  const look: LayerLook = Object.assign({}, ...around.reverse().map(lookOfLayer));
  return Object.keys(look).length ? look : null;
}

/**
 * Keeps the look of a layer's artwork when the layer is deleted or other artwork joins it. Moves the look to
 * a group around the artwork, or to a sublayer if the artwork contains layers. Returns the id of that
 * container.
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

/** Moves an object that already has the look of its layer out of the layer, directly above it. */
export function moveAboveLayer(doc: Document, id: string, layer: Node): void {
  const parent = doc.parentOf(layer.id)!;
  const place = parent.children!.indexOf(layer.id) + 1;
  if (parent.type === 'layer') doc.move(id, parent.id, place);
  else doc.move(id, doc.addLayer('', place).id);
}

/** Returns the layers that change the look of some of the objects but not all, innermost first. */
export function partingLayers(doc: Document, ids: readonly string[]): string[] {
  const around = new Set(ids.flatMap(id => doc.ancestors(id)));
  return [...around]
    .filter(({ id, type }) => type === 'layer' && !ids.every(each => doc.isAncestor(id, each)))
    .filter(layer => lookOfLayer(layer as LayerNode))
    .sort((a, b) => doc.ancestors(b.id).length - doc.ancestors(a.id).length)
    .map(({ id }) => id);
}

/**
 * Runs a job on objects that will become one, as they look on the canvas. If layers change the look of some
 * of them, the job gets a copy of the document in which groups do so instead.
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
