import { visualBounds } from '../../core/bounds/node-bounds';
import { rectsIntersect, transformRectBounds } from '../../core/bounds/rects';
import type { ArtboardCompanion } from '../../core/document/artboard-companions';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import { lookOfLayer, moveAboveLayer } from '../../core/document/layer-look';
import type { LayerNode } from '../../core/document/node';
import { multiplyMatrix, translateMatrix } from '../../core/geometry/matrix';
import { isMasked, maskArtOf } from '../../core/live/mask-art';

/*
 * Artboards move and are copied with the objects on them, but not with the layers that these stand in. What leaves the mask
 * of its layer is invisible.
 */

/** Has the mask of a layer move with the only artboard that it is on. */
export const layerMasksOnArtboard: ArtboardCompanion = (doc, index) => {
  const moving: LayerNode[] = [];
  doc.walk(node => {
    if (node.type === 'layer' && isOnlyOn(doc, node, index)) moving.push(node);
    return node.type === 'layer' || node.type === 'root';
  });
  return (dx, dy) => {
    for (const { id, opacityMask } of moving) {
      const transform = multiplyMatrix(translateMatrix(dx, dy), opacityMask!.transform);
      doc.update(id, { opacityMask: { ...opacityMask!, transform } });
    }
  };
};

function isOnlyOn(doc: Document, layer: LayerNode, index: number): boolean {
  const mask = isMasked(layer) && maskArtOf(doc, layer.opacityMask!);
  const bounds = mask && visualBounds(mask.view, mask.root);
  if (!bounds) return false;
  const area = transformRectBounds(bounds, mask.transform);
  return doc.artboards.every((board, i) => rectsIntersect(board, area) === (i === index));
}

/** Takes copies for another artboard out of masked layers, each with a mask of its own; answers what there is then. */
export function keepLayerMasks(doc: Document, ids: readonly string[]): readonly string[] {
  const isInMask = ({ id }: { id: string }) =>
    [doc.get(id)!, ...doc.ancestors(id)].some(node => node.type === 'layer' && isMasked(node));
  let copies = ids;
  const layers = new Set(ids.flatMap(id => doc.ancestors(id).filter(isInMask)));
  const depth = ({ id }: { id: string }) => doc.ancestors(id).length;
  for (const layer of [...layers].sort((a, b) => depth(b) - depth(a)) as LayerNode[]) {
    const inside = copies.filter(id => doc.isAncestor(layer.id, id));
    const { opacityMask, ...look } = lookOfLayer(layer) ?? {};
    const mask = opacityMask && { ...opacityMask, editing: undefined };
    const group = createGroup([], { name: layer.name, ...look, ...(mask && { opacityMask: mask }) });
    doc.insert(group, layer.id);
    doc.moveAll(inside, group.id);
    moveAboveLayer(doc, group.id, layer);
    copies = copies.flatMap(id => (id === inside[0] ? group.id : inside.includes(id) ? [] : id));
  }
  return copies;
}
