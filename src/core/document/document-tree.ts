import { Emitter } from '../../base/emitter';
import type { DocumentView, NodeVisitor } from './document-view';
import { leftOut } from './edited-in-place';
import type { NodeStates } from './history';
import type { Artboard, Asset, LayerNode, Node, RootRecord } from './node';
import { isContainer } from './node';
import { NodeMap } from './node-map';

/** Describes a change: `commit` when it is final, `live` while its transaction is still open. */
export interface DocumentChange {
  ids: Set<string>;
  structural: boolean;
  commit?: boolean;
  /** The change was an undo or redo. */
  undo?: boolean;
  live?: boolean;
  remote?: boolean;
  /** The change was made by `amendWithoutHistory`. */
  amend?: boolean;
}

export interface TransactionRecord {
  /** Empty for an amendment. */
  label: string;
  before: NodeStates;
  after: NodeStates;
  undo?: boolean;
  redo?: boolean;
  amend?: boolean;
}

export interface DocumentEvents {
  transaction: TransactionRecord;
  change: DocumentChange;
  history: undefined;
  saved: undefined;
  comments: { remote: boolean };
}

/** The node tree of a document, with all queries that need no transaction. */
export class DocumentTree extends Emitter<DocumentEvents> implements DocumentView {
  readonly nodes = new NodeMap();
  readonly assets = new Map<string, Asset>();
  private order: { structure: number; index: Map<string, number> } | null = null;
  private structure = { version: 0, count: 0, layers: [] as readonly string[] };

  get root(): RootRecord {
    return this.nodes.get('root') as RootRecord;
  }

  get name(): string {
    return this.root.name;
  }

  get nodesVersion(): number {
    return this.nodes.version;
  }

  get artboards(): Artboard[] {
    return this.root.artboards;
  }

  get layers(): Node[] {
    return this.children('root');
  }

  get(id: string): Node | undefined {
    return this.nodes.get(id);
  }

  has(id: string): boolean {
    return this.nodes.has(id);
  }

  parentOf(id: string): Node | null {
    const parent = this.nodes.get(id)?.parent;
    return (parent && this.nodes.get(parent)) || null;
  }

  /** The child records, bottom to top. */
  children(id: string): Node[] {
    const records: Node[] = [];
    for (const child of this.nodes.get(id)?.children ?? []) {
      const record = this.nodes.get(child);
      if (record) records.push(record);
    }
    return records;
  }

  /** The nearest layer among the node and its ancestors. */
  layerOf(id: string): LayerNode | null {
    for (let node = this.nodes.get(id) ?? null; node; node = this.parentOf(node.id)) {
      if (node.type === 'layer') return node;
    }
    return null;
  }

  /** The node's parent, its parent and so on, without the root. */
  ancestors(id: string): Node[] {
    const records: Node[] = [];
    for (let node = this.parentOf(id); node && node.id !== 'root'; node = this.parentOf(node.id))
      records.push(node);
    return records;
  }

  /** Whether `a` is an ancestor of `b`. */
  isAncestor(a: string, b: string): boolean {
    for (let up = this.nodes.parentIdOf(b); up; up = this.nodes.parentIdOf(up)) if (up === a) return true;
    return false;
  }

  isHidden(id: string): boolean {
    const absent = leftOut(this);
    if (absent.size && (absent.has(id) || this.ancestors(id).some(node => absent.has(node.id)))) return true;
    return this.hasFlag(id, 'hidden');
  }

  isLocked(id: string): boolean {
    return this.hasFlag(id, 'locked');
  }

  /** Visits the start node and its descendants, parents first. The root itself is never visited. */
  walk(visitor: NodeVisitor, startId = 'root', depth = 0): void {
    const node = this.nodes.get(startId);
    if (!node || (startId !== 'root' && visitor(node, depth) === false)) return;
    for (const child of node.children ?? []) this.walk(visitor, child, depth + 1);
  }

  /** Everything below the node, parents before their children. */
  descendants(id: string): Node[] {
    const records: Node[] = [];
    const collect = (node: Node | undefined) => {
      for (const childId of node?.children ?? []) {
        const child = this.nodes.get(childId);
        if (!child) continue;
        records.push(child);
        if (child.children) collect(child);
      }
    };
    collect(this.nodes.get(id));
    return records;
  }

  /** Returns a counter that rises whenever the order of nodes may have changed. */
  structureVersion(): number {
    const { structure, nodes } = this;
    if (structure.version !== nodes.version) {
      if (!nodes.changesSince(structure.version)?.every(id => this.keepsOrder(id))) structure.count++;
      structure.version = nodes.version;
      structure.layers = this.root.children;
    }
    return structure.count;
  }

  /** Returns each node's position in painting order. Cached until a container changes. */
  paintOrder(): ReadonlyMap<string, number> {
    const structure = this.structureVersion();
    if (this.order?.structure !== structure) {
      const index = new Map<string, number>();
      this.walk(node => void index.set(node.id, index.size));
      this.order = { structure, index };
    }
    return this.order.index;
  }

  /** Sorts ids from bottom to top. */
  sortByPaintOrder(ids: Iterable<string>): string[] {
    const list = [...ids];
    if (list.length < 2) return list;
    const order = this.paintOrder();
    const places = list.map(id => order.get(id) ?? 0);
    // Most lists are already sorted.
    if (places.every((place, i) => !i || places[i - 1] <= place)) return list;
    return list.sort((a, b) => (order.get(a) ?? 0) - (order.get(b) ?? 0));
  }

  /**
   * Returns all painted nodes from bottom to top, without layers and groups. A compound path counts as one
   * node.
   */
  leaves(): Node[] {
    const records: Node[] = [];
    this.walk(node => {
      if (isContainer(node) && node.type !== 'compound') return true;
      records.push(node);
      return false;
    });
    return records;
  }

  /**
   * Whether a changed node leaves the painting order as it was. Changed leaves don't matter, since adding,
   * removing or moving one also changes its container. The root also changes with every document setting.
   */
  private keepsOrder(id: string): boolean {
    const node = this.nodes.get(id);
    return id === 'root' ? node?.children === this.structure.layers : !!node && !node.children;
  }

  private hasFlag(id: string, flag: 'hidden' | 'locked'): boolean {
    for (let node = this.nodes.get(id); node; node = node.parent ? this.nodes.get(node.parent) : undefined) {
      if (node[flag]) return true;
    }
    return false;
  }
}
