import { idsBounds } from '../core/bounds/node-bounds';
import { createGroup, createLayer } from '../core/document/create-node';
import { Document } from '../core/document/document';
import { newId } from '../core/document/ids';
import type { LayerNode, Node, Swatch } from '../core/document/node';
import { LAYER_COLORS } from '../core/document/node-defaults';
import { VirtualDocument } from '../core/live/virtual-document';
import type { PatternSwatch } from '../engines/paint/pattern-definitions';
import { pressSwatches } from '../engines/paint/press-swatches';
import type { ImportedDocument } from '../files/imported-document';
import type { ImportLayer, ImportTree, PlaceResult } from './import-types';

/** Turns an imported file into a document with its pages as artboards and its layers. */
export function documentFromImport(tree: ImportTree): ImportedDocument {
  const { artboard, bleed, name, units, colorMode, about, spots = [], patterns = [] } = tree;
  const { artboards = [{ ...artboard, name: 'Artboard 1' }] } = tree;
  const doc: ImportedDocument = Document.create({
    name,
    units,
    bleed,
    width: artboard.w,
    height: artboard.h,
    rasterResolution: tree.rasterResolution,
  });
  const layers = layersOf(tree).map(importLayerNode);
  const { root } = doc;
  for (const id of root.children) doc.nodes.delete(id);
  for (const layer of layers) {
    tree.nodes.set(layer.id, layer);
    openSublayers(tree, layer);
  }
  for (const node of tree.nodes.values()) {
    // These records are new and not shared yet, so they can be changed in place.
    for (const id of node.children ?? []) {
      const child = tree.nodes.get(id);
      if (child) child.parent = node.id;
    }
    doc.nodes.set(node.id, node);
  }
  doc.nodes.set('root', {
    ...root,
    children: layers.map(layer => layer.id),
    artboards: artboards.map((page, i) => ({ ...root.artboards[0], ...(i && { id: newId('a') }), ...page })),
    ...(colorMode && { colorMode }),
    ...aboutApartFromName(about, name),
    // If the file defines CMYK values for its spot colors, exports use them, too.
    ...(spots.some(({ spotCmyk }) => spotCmyk) && { spotColors: { definition: 'cmyk' as const } }),
    swatches: [
      ...(colorMode === 'CMYK' ? pressSwatches(root.swatches) : root.swatches),
      ...spots,
      ...patterns.map(patternSwatch),
    ],
    ...(patterns.length && { patterns: [...patterns] }),
  });
  for (const [id, asset] of tree.assets) doc.assets.set(id, asset);
  doc.repairParents();
  doc.importWarnings = tree.warnings;
  return doc;
}

/** Removes a title that only repeats the file name, since the next file may have another name. */
function aboutApartFromName(about: ImportTree['about'], name: string | undefined): ImportTree['about'] {
  const { title, ...info } = about?.info ?? {};
  if (!title || title !== name) return about;
  return { ...about, info: Object.keys(info).length ? info : undefined };
}

/** Creates the layer for an entry of an import tree. `index` counts from the bottom. */
function importLayerNode({ name, ids, color, hidden, locked, own }: ImportLayer, index: number): LayerNode {
  const layer = createLayer(name || `Layer ${index + 1}`, color || LAYER_COLORS[index % LAYER_COLORS.length]);
  return { ...layer, ...own, children: ids, hidden: !!hidden, locked: !!locked } as LayerNode;
}

/** Turns groups that are sublayers in the file into layers. Only children of layers can be layers. */
function openSublayers(tree: ImportTree, { children, color }: LayerNode): void {
  for (const id of children) {
    const group = tree.nodes.get(id);
    if (!tree.sublayers?.has(id) || group?.type !== 'group' || group.clip) continue;
    const { clip: _, ...own } = group;
    const layer = { ...createLayer(own.name, color), ...own, type: 'layer' } as LayerNode;
    tree.nodes.set(id, layer);
    openSublayers(tree, layer);
  }
}

/** Returns a swatch for a pattern that came with a file. */
function patternSwatch({ id, name }: PatternSwatch): Swatch {
  return { id: newId('sw'), name, paint: { type: 'pattern', id } };
}

/**
 * Turns an import into one object to place, with one group per layer if there are several. Hidden layers
 * become visible unless `keepsHidden` is set.
 */
export function placeResultFromImport(tree: ImportTree, { keepsHidden = false } = {}): PlaceResult {
  const { assets, warnings, spots, patterns, name } = tree;
  const nodes = new Map(tree.nodes);
  const group = (children: string[], label = '', hidden = false) => {
    const node = createGroup(children, { name: label, hidden });
    nodes.set(node.id, node);
    return node.id;
  };
  const filled = tree.layers.filter(layer => layer.ids.length);
  const ids =
    filled.length > 1
      ? filled.map(({ ids, name, hidden }) => group(ids, name, keepsHidden && hidden))
      : filled[0]?.ids;
  if (!ids) return { subtree: null, assets: {}, bounds: null, warnings };
  const only = ids.length === 1 ? nodes.get(ids[0]) : null;
  const root = only?.type === 'group' && !only.clip ? only.id : group(ids);
  return {
    subtree: { root, nodes: inPreOrder(nodes, root) },
    assets: Object.fromEntries(assets),
    bounds: idsBounds(new VirtualDocument(Document.create(), nodes), [root]),
    warnings,
    swatches: spots,
    patterns,
    name,
  };
}

function layersOf({ layers }: ImportTree): ImportLayer[] {
  return layers.length ? layers : [{ name: 'Layer 1', ids: [] }];
}

function inPreOrder(nodes: ReadonlyMap<string, Node>, root: string): Node[] {
  const found: Node[] = [];
  const open: [id: string, parent: string | undefined][] = [[root, undefined]];
  for (let entry = open.pop(); entry; entry = open.pop()) {
    const [id, parent] = entry;
    const node = nodes.get(id);
    if (!node) continue;
    found.push({ ...node, parent });
    for (const child of node.children?.toReversed() ?? []) open.push([child, id]);
  }
  return found;
}
