import { isRecord } from '../../base/is-record';
import { isFiniteNumber } from '../../base/numbers';
import { artboardGap } from './artboard-gap';
import { copySubtrees, detachSubtrees, type NodeCopy } from './copy-subtrees';
import { createLayer } from './create-node';
import { deletionHooks } from './deletion-hooks';
import { DocumentHistory } from './document-history';
import { withoutEdits } from './edited-in-place';
import type { Transaction } from './history';
import { newId } from './ids';
import type { GridSettings, LayerNode, Node, NodePatch, RootRecord, Sides, Subtree } from './node';
import { DEFAULT_SWATCHES, LAYER_COLORS } from './node-defaults';
import { repairTree } from './repair-tree';
import { stepEndings } from './step-endings';

/** Options of a new document. Sizes are in points. */
export interface CreateOptions {
  name?: string;
  width?: number;
  height?: number;
  units?: string;
  /** Number of artboards. They are laid out `spacing` apart in rows of `columns`, by default in a square. */
  artboards?: number;
  spacing?: number;
  columns?: number;
  colorMode?: 'RGB' | 'CMYK';
  bleed?: number | Partial<Sides>;
  rasterResolution?: number;
  grid?: GridSettings | null;
}

/** The part of the file format that a document writes itself. */
export interface DocumentJSON {
  format: 'tessary';
  version: 1;
  nodes: Record<string, Node>;
  assets: Record<string, unknown>;
  comments?: Record<string, unknown>;
}

/**
 * One open drawing. All changes need an open transaction and replace node records. Only code that builds a
 * document before it is opened may write to `nodes` directly.
 */
export class Document extends DocumentHistory {
  static create(options: CreateOptions = {}): Document {
    const { name = 'Untitled-1', width = 612, height = 792, units = 'pt', artboards = 1 } = options;
    const { colorMode = 'RGB', rasterResolution = 72, grid = null } = options;
    const bleed = bleedSides(options.bleed ?? 0);
    const { spacing = artboardGap({ bleed, units }) } = options;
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
      bleed,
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

  /** Creates a document from parsed file data. Repairs a damaged tree. */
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

  /** Makes children lists and `parent` fields agree. Returns how many list entries were removed. */
  repairParents(): number {
    return repairTree(this.nodes);
  }

  protected override endStep({ before }: Transaction): void {
    for (const end of stepEndings) end(this, before);
  }

  /** Applies a patch to a node. Views update at once, before the transaction ends. */
  update(id: string, patch: NodePatch): Node | null {
    const node = this.patch(id, patch);
    if (node) this.emit('change', { ids: new Set([id]), structural: false, live: true });
    return node;
  }

  /** Patches many nodes; much faster than separate calls of `update`. */
  updateAll(patches: ReadonlyMap<string, NodePatch>): void {
    const ids = new Set<string>();
    for (const [id, patch] of patches) if (this.patch(id, patch)) ids.add(id);
    if (ids.size) this.emit('change', { ids, structural: false, live: true });
  }

  updateRoot(patch: NodePatch): RootRecord {
    return this.update('root', patch) as RootRecord;
  }

  /** Inserts a new node into a container. The `parent` fields of its `descendants` must be set. */
  insert(
    node: Node,
    parentId: string,
    index = Number.POSITIVE_INFINITY,
    descendants: readonly Node[] = [],
  ): Node {
    return this.insertAll([{ node, descendants }], parentId, index)[0];
  }

  /** Inserts new nodes into a container, in the given order. */
  insertAll(
    items: readonly { node: Node; descendants: readonly Node[] }[],
    parentId: string,
    index = Number.POSITIVE_INFINITY,
  ): Node[] {
    if (!this.nodes.isContainer(parentId)) throw new Error(`Cannot insert into ${parentId}`);
    const ids = items.map(({ node }) => node.id);
    const here = ids.filter(id => this.nodes.parentIdOf(id) === parentId);
    this.openTransaction().structural = true;
    const stored = items.map(({ node, descendants }) => {
      const placed: Node = node.parent === parentId ? node : { ...node, parent: parentId };
      for (const each of descendants) this.add(each);
      this.add(placed);
      return placed;
    });
    if (here.length) this.takeOut(here);
    this.putInto(parentId, ids, index);
    return stored;
  }

  /** Deletes a node and its descendants. */
  remove(id: string): void {
    this.removeAll([id]);
  }

  /** Deletes nodes and their descendants; much faster than separate calls of `remove` on long lists. */
  removeAll(ids: Iterable<string>): void {
    let leaving = this.existing(ids);
    if (!leaving.length) return;
    const kept = new Set<string>();
    for (const hook of deletionHooks) hook(this, leaving, id => kept.add(id));
    if (kept.size) leaving = leaving.filter(id => !kept.has(id));
    this.takeOut(leaving);
    for (const id of leaving) {
      for (const each of [...this.descendants(id).map(node => node.id), id]) {
        this.record(each).structural = true;
        this.nodes.delete(each);
      }
    }
  }

  /** Moves a node. Within the same parent, `index` counts after the node was taken out. */
  move(id: string, parentId: string, index = Number.POSITIVE_INFINITY): void {
    this.moveAll([id], parentId, index);
  }

  /** Moves nodes to one place, in the given order. `index` counts after all were taken out. */
  moveAll(ids: Iterable<string>, parentId: string, index = Number.POSITIVE_INFINITY): void {
    const moving = this.existing(ids);
    if (!moving.length) return;
    if (moving.some(id => parentId === id || (this.nodes.isContainer(id) && this.isAncestor(id, parentId))))
      throw new Error('Cannot move a node into itself');
    if (!this.nodes.isContainer(parentId)) throw new Error(`Cannot move into ${parentId}`);
    this.takeOut(moving);
    for (const id of moving) {
      this.record(id).structural = true;
      this.nodes.set(id, { ...this.nodes.get(id)!, parent: parentId });
    }
    this.putInto(parentId, moving, index);
  }

  /** Returns a copy of a node and its descendants with new ids, without inserting it. */
  cloneSubtree(id: string): NodeCopy {
    const [copy] = this.cloneSubtrees([id]);
    if (!copy) throw new Error(`There is no node ${id}`);
    return copy;
  }

  /** Returns copies of several nodes. Links among them are kept, unknown ids are skipped. */
  cloneSubtrees(nodeIds: Iterable<string>): NodeCopy[] {
    return copySubtrees(this.exportSubtrees(nodeIds));
  }

  /** Returns a node and its descendants, to be inserted later or in another document. */
  exportSubtree(id: string): Subtree {
    return this.exportSubtrees([id])[0] ?? { root: id, nodes: [] };
  }

  /**
   * Returns several nodes, each with its descendants. Insert them together to keep the links among them.
   * Artwork that is being edited within them, such as that of a symbol, is left out.
   */
  exportSubtrees(nodeIds: Iterable<string>): Subtree[] {
    const drawn = withoutEdits(this);
    const own = (node: Node): Node[] => {
      if (drawn === this) return [node, ...this.descendants(node.id)];
      const nodes: Node[] = [];
      drawn.walk(each => void nodes.push(each), node.id);
      return nodes;
    };
    const nodes = [...nodeIds].flatMap(id => this.nodes.get(id) ?? []);
    return detachSubtrees(
      this,
      nodes.map(node => ({ root: node.id, nodes: own(node) })),
    );
  }

  /** Inserts exported or generated nodes with new ids. Returns the top one. */
  importSubtree(data: Subtree, parentId: string, index = Number.POSITIVE_INFINITY): Node {
    const [{ node, descendants }] = copySubtrees([data]);
    return this.insert(node, parentId, index, descendants);
  }

  /** Adds a layer in the first color that no other layer has. */
  addLayer(name = '', index = Number.POSITIVE_INFINITY): LayerNode {
    const layers = this.layers;
    const used = new Set(layers.map(layer => (layer as LayerNode).color));
    const color =
      LAYER_COLORS.find(each => !used.has(each)) ?? LAYER_COLORS[layers.length % LAYER_COLORS.length];
    return this.insert(createLayer(name || `Layer ${layers.length + 1}`, color), 'root', index) as LayerNode;
  }

  private patch(id: string, patch: NodePatch): Node | null {
    const old = this.nodes.get(id);
    if (!old) return null;
    this.record(id);
    const node = { ...old, ...patch } as Node;
    this.nodes.set(id, node);
    return node;
  }

  private add(node: Node): void {
    this.record(node.id);
    this.nodes.set(node.id, node);
  }

  /** Returns the ids that exist, without duplicates and without the root. */
  private existing(ids: Iterable<string>): string[] {
    return [...new Set(ids)].filter(id => id !== 'root' && this.nodes.has(id));
  }

  /** Removes nodes from the children lists of their parents. */
  private takeOut(ids: readonly string[]): void {
    const byParent = new Map<string, string[]>();
    for (const id of ids) {
      const parent = this.nodes.parentIdOf(id);
      if (!parent || !this.nodes.isContainer(parent)) continue;
      const siblings = byParent.get(parent);
      if (siblings) siblings.push(id);
      else byParent.set(parent, [id]);
    }
    for (const [parent, siblings] of byParent) {
      this.record(parent);
      this.nodes.editChildren(parent, (...list) => without(siblings, ...list));
    }
  }

  private putInto(parentId: string, ids: readonly string[], index: number): void {
    if (!ids.length) return;
    this.record(parentId);
    this.nodes.editChildren(parentId, (...list) => withInserted(ids, index, ...list));
  }
}

function without(ids: readonly string[], list: string[], isFree: boolean): string[] {
  if (ids.length > 1) {
    const leaving = new Set(ids);
    return list.filter(id => !leaving.has(id));
  }
  // Nodes removed one by one are usually first or last.
  const index = list.at(-1) === ids[0] ? list.length - 1 : list.indexOf(ids[0]);
  if (!isFree) return index < 0 ? [...list] : list.toSpliced(index, 1);
  if (index >= 0) list.splice(index, 1);
  return list;
}

function withInserted(ids: readonly string[], index: number, list: string[], isFree: boolean): string[] {
  const place = Math.max(0, index);
  if (ids.length > 1) return list.slice(0, place).concat(ids, list.slice(place));
  if (!isFree) return list.toSpliced(place, 0, ids[0]);
  if (place < list.length) list.splice(place, 0, ids[0]);
  else list.push(ids[0]);
  return list;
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
