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

/** Opens what an importer made of a file as a document of its own, with one artboard and the file's layers. */
export function documentFromImport(tree: ImportTree): ImportedDocument {
  const { artboard, bleed, name, units, colorMode, about, spots = [], patterns = [] } = tree;
  const { artboards = [{ ...artboard, name: 'Artboard 1' }] } = tree;
  const doc: ImportedDocument = Document.create({
    name,
    units,
    bleed,
    width: artboard.w,
    height: artboard.h,
  });
  const layers = layersOf(tree).map(importLayerNode);
  const { root } = doc;
  for (const id of root.children) doc.nodes.delete(id);
  for (const layer of layers) {
    tree.nodes.set(layer.id, layer);
    openSublayers(tree, layer);
  }
  for (const node of tree.nodes.values()) {
    // These records are new, so that they can learn in place where they stand.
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
    // The process inks that a file names for its own ones hold when it is written again.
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

/** Files are titled by their own name where nobody has given them a title, and the next file may have another name. */
function aboutApartFromName(about: ImportTree['about'], name: string | undefined): ImportTree['about'] {
  const { title, ...info } = about?.info ?? {};
  if (!title || title !== name) return about;
  return { ...about, info: Object.keys(info).length ? info : undefined };
}

/** The layer that an entry of an import tree stands for; `index` counts from the bottom. */
function importLayerNode({ name, ids, color, hidden, locked, own }: ImportLayer, index: number): LayerNode {
  const layer = createLayer(name || `Layer ${index + 1}`, color || LAYER_COLORS[index % LAYER_COLORS.length]);
  return { ...layer, ...own, children: ids, hidden: !!hidden, locked: !!locked } as LayerNode;
}

/** Makes layers of the groups that are such in the file, as far as only layers hold them. */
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

/** The swatch by which people pick a pattern that came with a file. */
function patternSwatch({ id, name }: PatternSwatch): Swatch {
  return { id: newId('sw'), name, paint: { type: 'pattern', id } };
}

/**
 * Makes one object of what an importer read, with a group for each of several layers. Hidden ones show again, unless
 * they are to stay as they are.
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
    ...{ warnings, swatches: spots, patterns, name },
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
