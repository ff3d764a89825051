import type { Document } from './document';
import type { LayerNode } from './node';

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

/** Why objects can't become one: that lies in one layer, where the look of another one would be lost. Null where they can. */
export function partedByLayers(doc: Document, ids: readonly string[]): string | null {
  const layers = new Set(ids.flatMap(id => doc.ancestors(id).filter(({ type }) => type === 'layer')));
  const isAroundAll = (layer: { id: string }) => ids.every(id => doc.isAncestor(layer.id, id));
  const isParted = [...layers].some(layer => lookOfLayer(layer as LayerNode) && !isAroundAll(layer));
  return isParted
    ? 'A layer fades or changes part of the selected artwork. Merge the layers first, or take the artwork of one layer at a time.'
    : null;
}
