import { clippingPathId } from '../core/document/clipping-path';
import { copyName } from '../core/document/definitions';
import type { Document } from '../core/document/document';
import { layersInReach } from '../core/document/edited-in-place';
import { keepLayerLook, lookOfLayer } from '../core/document/layer-look';
import type { LayerNode, Node } from '../core/document/node';
import { plainName } from '../core/live/display-name';
import { hasPathEffects } from '../core/live/path-effects';
import { copyAbove } from '../editing/gestures/copy-in-place';
import { removeEmptyContainers } from '../editing/gestures/remove-empty-containers';
import { handDown } from '../editing/operations/grouping';
import { moveObjects } from '../editing/operations/selected-objects';
import { type LayerFlag, otherLayersAllHave, otherTopLayers, topLayerOf } from './layer-flags';
import { insertNewLayer } from './new-layer';

/**
 * The document changes of the layer commands. All must run inside a transaction. Ids can be in any order; the
 * stacking order of the artwork is kept.
 */

/** Copies each node directly above itself and returns the ids of the copies. */
export function duplicateNodes(doc: Document, ids: readonly string[]): string[] {
  const beside = ({ parent }: Node) => (doc.get(parent!)?.children ?? []).flatMap(id => doc.get(id) ?? []);
  return copyAbove(doc, doc.sortByPaintOrder(ids), copy =>
    copy.type === 'layer' ? { ...copy, name: copyName(copy.name || 'Layer', beside(copy)) } : copy,
  );
}

/** Deletes layers, except the last one. Returns the number of deleted layers. */
export function deleteLayers(doc: Document, ids: readonly string[]): number {
  let removed = 0;
  for (const id of ids) {
    const layer = doc.get(id);
    if (layer?.type !== 'layer') continue;
    if (layer.parent === 'root' && layersInReach(doc).length < 2) break;
    doc.remove(id);
    removed++;
  }
  return removed;
}

/**
 * Moves the contents of layers to one of them and deletes the others, without changing how the artwork looks.
 */
export function mergeLayers(doc: Document, ids: readonly string[], targetId: string): void {
  const merged = new Set(ids.filter(id => doc.get(id)?.type === 'layer' && !doc.isAncestor(id, targetId)));
  if (merged.size < 2 || !merged.has(targetId)) return;
  // The contents of a nested merged layer take its place.
  const contents = (id: string): string[] =>
    doc.get(id)!.children!.flatMap(child => (merged.has(child) ? contents(child) : child));
  // Start with the innermost layers, so that their contents inherit the look of each layer around them.
  const depth = (id: string) => doc.ancestors(id).length;
  const isAnyShown = [...merged].some(id => !doc.get(id)!.hidden);
  for (const id of [...merged].sort((a, b) => depth(b) - depth(a))) {
    keepLayerLook(doc, id, contents(id));
    if (!isAnyShown || !doc.get(id)!.hidden) continue;
    for (const child of contents(id)) doc.update(child, { hidden: true });
    doc.update(id, { hidden: false });
  }
  doc.moveAll(outermost(doc, merged).flatMap(contents), targetId);
  merged.delete(targetId);
  doc.removeAll(merged);
}

/** Returns whether flattening to this layer would delete hidden artwork. */
export function hasHiddenArtwork(doc: Document, receivingId: string): boolean {
  const receiving = receivingId && topLayerOf(doc, receivingId);
  return layersInReach(doc).some(
    layer => layer.hidden && !!layer.children?.length && (layer.id === receiving || !isTemplate(layer)),
  );
}

/**
 * Moves all visible artwork to the top-level layer of a node and deletes the other layers with their hidden
 * artwork. The artwork looks the same. Templates aren't changed. Returns the id of the remaining layer.
 */
export function flattenArtwork(doc: Document, id: string): string | null {
  const receiving = topLayerOf(doc, id);
  if (!receiving) return null;
  const layers = layersInReach(doc).filter(layer => layer.id === receiving || !isTemplate(layer));
  if (layers.length > 1)
    for (const { id, hidden, children } of layers) if (!hidden) keepLayerLook(doc, id, children ?? []);
  const [hidden, shown] = [true, false].map(isHidden =>
    layers.filter(layer => !!layer.hidden === isHidden).flatMap(({ id }) => doc.get(id)!.children ?? []),
  );
  doc.removeAll(hidden);
  doc.moveAll(shown, receiving);
  doc.removeAll(layers.flatMap(({ id }) => (id === receiving ? [] : id)));
  doc.update(receiving, { hidden: false });
  return receiving;
}

/** Moves nodes to a new layer in the position of the topmost one and returns its id. */
export function collectInNewLayer(
  doc: Document,
  ids: readonly string[],
  isolation: string | null = null,
): string | null {
  const nodes = outermost(doc, ids);
  const top = doc.get(nodes.at(-1) ?? '');
  const parent = top && (top.type === 'layer' ? doc.parentOf(top.id) : doc.layerOf(top.id));
  if (!parent) return null;
  const above = parent.children!.findIndex(child => child === top.id || doc.isAncestor(child, top.id));
  const layer = insertNewLayer(doc, parent.id, above + 1);
  moveObjects(doc, nodes, layer.id, isolation);
  return layer.id;
}

/**
 * Puts each object of a container on its own layer. With `build`, each layer also has copies of the previous
 * objects, like the frames of an animation. Clip groups and groups with path effects stay whole. Returns the
 * ids of the new layers.
 */
export function releaseToLayers(doc: Document, id: string, mode: 'sequence' | 'build'): string[] {
  const node = doc.get(id);
  if (!node?.children || node.type === 'compound' || node.type === 'root') return [];
  const name = plainName(node);
  const isLayer = node.type === 'layer';
  let destination = isLayer ? node : doc.layerOf(id);
  if (!destination) return [];
  const isWhole = clippingPathId(node) !== null || (!isLayer && hasPathEffects(node));
  const children = isWhole ? [node] : doc.children(id).filter(child => child.type !== 'layer');
  let index = destination.children.findIndex(child => child === id || doc.isAncestor(child, id));
  const layers: string[] = [];
  if (!isLayer && !isWhole) {
    const { hidden, locked } = node;
    const look = lookOfLayer(node);
    if (look) {
      // A layer around the new ones takes over the group's attributes.
      destination = insertNewLayer(doc, destination.id, index, { name, ...look, hidden, locked });
      index = 0;
    } else handDown(doc, node, node.children);
  }
  for (const [k, child] of children.entries()) {
    // Keep each object's position among the sublayers.
    const at = isLayer ? doc.get(id)!.children!.indexOf(child.id) : index++;
    const layer = insertNewLayer(doc, destination.id, at, { name: `${name} ${k + 1}` });
    if (mode === 'build') {
      const earlier = children.slice(0, k).map(each => each.id);
      for (const { node: copy, descendants } of doc.cloneSubtrees(earlier))
        doc.insert(copy, layer.id, undefined, descendants);
    }
    doc.move(child.id, layer.id);
    layers.push(layer.id);
  }
  if (!isLayer) removeEmptyContainers(doc, [id], null);
  return layers;
}

/** Reverses the order of nodes within each parent. Returns whether anything changed. */
export function reverseOrder(doc: Document, ids: readonly string[]): boolean {
  const chosen = new Set(ids);
  let changed = false;
  for (const parentId of new Set(ids.map(id => doc.get(id)?.parent))) {
    const parent = parentId ? doc.get(parentId) : undefined;
    if (!parent?.children) continue;
    // A clipping path isn't part of the stacking order.
    const clipping = clippingPathId(parent);
    const isTurned = (id: string) => chosen.has(id) && id !== clipping;
    const turned = parent.children.filter(isTurned);
    if (turned.length < 2) continue;
    const children = parent.children.map(id => (isTurned(id) ? turned.pop()! : id));
    doc.transact('Reverse Order', tx => {
      tx.structural = true;
      doc.update(parent.id, { children });
    });
    changed = true;
  }
  return changed;
}

/** Turns layers into templates, which are locked and not printed, or back. */
export function setLayersTemplate(doc: Document, ids: readonly string[], on: boolean): void {
  for (const id of ids)
    if (doc.get(id)?.type === 'layer') doc.update(id, { template: on, locked: on, print: !on });
}

/** Hides, locks or outlines all other layers. If they all are already, reverts it for every layer. */
export function toggleOtherLayers(doc: Document, ids: readonly string[], flag: LayerFlag): void {
  const on = !otherLayersAllHave(doc, ids, flag);
  for (const layer of on ? otherTopLayers(doc, ids) : layersInReach(doc))
    if (!!(layer as LayerNode)[flag] !== on) doc.update(layer.id, { [flag]: on });
}

/** Returns the nodes that aren't inside any other of them, bottom to top. */
function outermost(doc: Document, ids: Iterable<string>): string[] {
  const all = new Set(ids);
  return doc.sortByPaintOrder(all).filter(id => !doc.ancestors(id).some(node => all.has(node.id)));
}

const isTemplate = (node: Node) => node.type === 'layer' && !!node.template;
