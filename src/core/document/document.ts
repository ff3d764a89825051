import { isFiniteNumber } from '../../base/numbers';
import { createLayer } from './create-node';
import { deletionHooks } from './deletion-hooks';
import { DocumentHistory } from './document-history';
import { newId } from './ids';
import type { GridSettings, LayerNode, Node, NodePatch, RootRecord, Sides, Subtree } from './node';
import { DEFAULT_SWATCHES, LAYER_COLORS } from './node-defaults';
import { repairTree } from './repair-tree';

/** What a new document is made from; sizes in points. */
export interface CreateOptions {
  name?: string;
  width?: number;
  height?: number;
  units?: string;
  /** How many artboards, in rows of `columns`, or in a square without it, `spacing` apart. */
  artboards?: number;
  spacing?: number;
  columns?: number;
  colorMode?: 'RGB' | 'CMYK';
  bleed?: number | Partial<Sides>;
  rasterResolution?: number;
  grid?: GridSettings | null;
}

/** The members of the file format that a document fills itself. */
export interface DocumentJSON {
  format: 'tessary';
  version: 1;
  nodes: Record<string, Node>;
  assets: Record<string, unknown>;
  comments?: Record<string, unknown>;
}

/**
 * One open drawing. Every change to it goes through a named transaction, in which the operations of this class
 * replace records; whoever builds a document before it is opened may fill `nodes` directly.
 */
export class Document extends DocumentHistory {
  static create(options: CreateOptions = {}): Document {
    const { name = 'Untitled-1', width = 612, height = 792, units = 'pt', artboards = 1 } = options;
    const { spacing = 20, colorMode = 'RGB', bleed = 0, rasterResolution = 72, grid = null } = options;
    const columns =
      options.columns && options.columns > 0 ? options.columns : Math.ceil(Math.sqrt(artboards));
    const layer = createLayer('Layer 1');
    const root: RootRecord = {
      id: 'root',
      type: 'root',
      name,
      children: [layer.id],
      artboards: Array.from({ length: artboards }, (_, i) => ({
        id: newId('a'),
        name: `Artboard ${i + 1}`,
        x: (i % columns) * (width + spacing),
        y: Math.floor(i / columns) * (height + spacing),
        w: width,
        h: height,
      })),
      guides: [],
      swatches: DEFAULT_SWATCHES.map(swatch => ({ ...swatch })),
      paraStyles: [
        { id: 'normal', name: 'Normal Paragraph Style', basedOn: null, attrs: { composer: 'every' } },
      ],
      units,
      colorMode,
      bleed: bleedSides(bleed),
      rasterResolution,
      grid:
        grid && grid.spacing > 0 && grid.subdivisions >= 1
          ? { spacing: grid.spacing, subdivisions: Math.round(grid.subdivisions) }
          : { spacing: 72, subdivisions: 8 },
    };
    const doc = new Document();
    doc.nodes.set('root', root);
    doc.nodes.set(layer.id, { ...layer, parent: 'root' });
    return doc;
  }

  /** A document from parsed file data; a damaged tree is repaired. */
  static fromJSON(data: unknown): Document {
    const { nodes, assets, comments } = (data ?? {}) as Record<string, unknown>;
    if (!isRecord(nodes) || !isRecord(nodes.root)) throw new Error('Not a Tessary document');
    const doc = new Document();
    for (const id of Object.keys(nodes)) doc.nodes.set(id, nodes[id] as Node);
    if (isRecord(assets))
      for (const id of Object.keys(assets)) doc.assets.set(id, assets[id] as { data: string });
    if (isRecord(comments)) doc.comments = comments;
    doc.repairParents();
    return doc;
  }

  toJSON(): DocumentJSON {
    return {
      format: 'tessary',
      version: 1,
      nodes: Object.fromEntries(this.nodes),
      assets: Object.fromEntries(this.assets),
      ...(this.comments ? { comments: this.comments } : {}),
    };
  }

  /** Makes children lists and `parent` fields agree; answers how many listings had to go. */
  repairParents(): number {
    return repairTree(this.nodes);
  }

  /** Lays the patch over a node's record; views follow at once, while the transaction is still open. */
  update(id: string, patch: NodePatch): Node | null {
    const old = this.nodes.get(id);
    if (!old) return null;
    const tx = this.record(id);
    const node = { ...old, ...patch } as Node;
    if (patch.children) tx.owned.delete(id);
    this.nodes.set(id, node);
    this.emit('change', { ids: new Set([id]), structural: false, live: true });
    return node;
  }

  updateRoot(patch: NodePatch): RootRecord {
    return this.update('root', patch) as RootRecord;
  }

  /** Puts a new node, with descendants that already know their parents, into a container. */
  insert(
    node: Node,
    parentId: string,
    index = Number.POSITIVE_INFINITY,
    descendants: readonly Node[] = [],
  ): Node {
    const parent = this.nodes.get(parentId);
    if (!parent?.children) throw new Error(`Cannot insert into ${parentId}`);
    const wasHere = this.nodes.get(node.id)?.parent === parentId;
    this.openTransaction();
    for (const each of descendants) {
      this.record(each.id);
      this.nodes.set(each.id, each);
    }
    this.record(node.id).structural = true;
    const stored: Node = { ...node, parent: parentId };
    this.nodes.set(node.id, stored);
    this.changeChildren(parentId, list => {
      if (wasHere) removeFrom(list, node.id);
      insertAt(list, node.id, index);
    });
    return stored;
  }

  /** Deletes a node with everything below it. */
  remove(id: string): void {
    const node = this.nodes.get(id);
    if (!node || id === 'root') return;
    for (const hook of deletionHooks) hook(this, [id]);
    for (const each of [...this.descendants(id), node]) {
      this.record(each.id).structural = true;
      this.nodes.delete(each.id);
    }
    if (node.parent && this.nodes.has(node.parent))
      this.changeChildren(node.parent, list => removeFrom(list, id));
  }

  /** Takes a node to another place; within one parent, `index` counts after the node was taken out. */
  move(id: string, parentId: string, index = Number.POSITIVE_INFINITY): void {
    const node = this.nodes.get(id);
    if (!node || id === 'root') return;
    if (parentId === id || this.isAncestor(id, parentId)) throw new Error('Cannot move a node into itself');
    if (!this.nodes.get(parentId)?.children) throw new Error(`Cannot move into ${parentId}`);
    this.record(id).structural = true;
    if (node.parent && this.nodes.has(node.parent))
      this.changeChildren(node.parent, list => removeFrom(list, id));
    this.changeChildren(parentId, list => insertAt(list, id, index));
    this.nodes.set(id, { ...node, parent: parentId });
  }

  /** Copies of a node and its descendants under fresh ids, not inserted; `ids` learns which copy is whose. */
  cloneSubtree(id: string, ids: Map<string, string> = new Map()): { node: Node; descendants: Node[] } {
    const descendants: Node[] = [];
    const copy = (node: Node, parent: string | null | undefined): Node => {
      const copyId = newId(node.type[0]);
      ids.set(node.id, copyId);
      const children =
        node.children &&
        this.children(node.id).map(child => {
          const childCopy = copy(child, copyId);
          descendants.push(childCopy);
          return childCopy.id;
        });
      return { ...node, id: copyId, parent, ...(children && { children }) } as Node;
    };
    const original = this.nodes.get(id);
    if (!original) throw new Error(`There is no node ${id}`);
    return { node: copy(original, original.parent), descendants };
  }

  /** A node with its descendants, for another document or another time. */
  exportSubtree(id: string): Subtree {
    const node = this.nodes.get(id);
    return { root: id, nodes: node ? [node, ...this.descendants(id)] : [] };
  }

  /** Inserts exported or generated nodes under fresh ids and answers the top one. */
  importSubtree(data: Subtree, parentId: string, index = Number.POSITIVE_INFINITY): Node {
    const ids = new Map(data.nodes.map(node => [node.id, newId(node.type[0])]));
    const [top, ...rest] = data.nodes.map(node => {
      const children = node.children?.flatMap(child => ids.get(child) ?? []);
      const parent = (node.parent && ids.get(node.parent)) || node.parent;
      return { ...node, id: ids.get(node.id), parent, ...(children && { children }) } as Node;
    });
    return this.insert(top, parentId, index, rest);
  }

  /** A new layer in the first colour that no layer has. */
  addLayer(name = '', index = Number.POSITIVE_INFINITY): LayerNode {
    const layers = this.layers;
    const used = new Set(layers.map(layer => (layer as LayerNode).color));
    const color =
      LAYER_COLORS.find(each => !used.has(each)) ?? LAYER_COLORS[layers.length % LAYER_COLORS.length];
    return this.insert(createLayer(name || `Layer ${layers.length + 1}`, color), 'root', index) as LayerNode;
  }

  /**
   * Edits a container's children. The list is copied once a transaction, which keeps inserting or deleting
   * thousands of objects linear; the record is new each time, so that no cache takes it for unchanged.
   */
  private changeChildren(id: string, edit: (list: string[]) => void): void {
    const tx = this.record(id);
    const container = this.nodes.get(id)!;
    const children = tx.owned.has(id) ? container.children! : [...container.children!];
    tx.owned.add(id);
    edit(children);
    this.nodes.set(id, { ...container, children } as Node);
  }
}

/** Removing usually goes through a list from one end to the other, so both ends are looked at first. */
function removeFrom(list: string[], id: string): void {
  if (list.at(-1) === id) {
    list.pop();
    return;
  }
  const index = list.indexOf(id);
  if (index >= 0) list.splice(index, 1);
}

function insertAt(list: string[], id: string, index: number): void {
  if (index >= list.length) list.push(id);
  else list.splice(Math.max(0, index), 0, id);
}

function bleedSides(bleed: number | Partial<Sides>): Sides {
  const side = (value: unknown) => (isFiniteNumber(value) && value > 0 ? value : 0);
  const given = typeof bleed === 'number' ? { top: bleed, bottom: bleed, left: bleed, right: bleed } : bleed;
  return {
    top: side(given.top),
    bottom: side(given.bottom),
    left: side(given.left),
    right: side(given.right),
  };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
