import { getOrMake } from '../../base/get-or-make';
import type { DocumentView, NodeVisitor } from './document-view';
import type { Artboard, Asset, Node, RootRecord } from './node';

/** A view that forwards to another view. Subclasses override what differs. */
export abstract class DerivedDocument implements DocumentView {
  readonly base: DocumentView;

  constructor(base: DocumentView) {
    this.base = base;
  }

  get root(): RootRecord {
    return this.base.root;
  }

  get name(): string {
    return this.base.name;
  }

  get artboards(): Artboard[] {
    return this.base.artboards;
  }

  get assets(): ReadonlyMap<string, Asset> {
    return this.base.assets;
  }

  get nodesVersion(): number | undefined {
    return this.base.nodesVersion;
  }

  abstract get(id: string): Node | undefined;

  has(id: string): boolean {
    return this.base.has(id);
  }

  walk(visitor: NodeVisitor, startId = 'root', depth = 0): void {
    const node = this.get(startId);
    if (!node || (node.type !== 'root' && visitor(node, depth) === false)) return;
    for (const id of node.children ?? []) this.walk(visitor, id, depth + 1);
  }
}

/**
 * A view that replaces each node by the result of `map`. The result for an unchanged node keeps its identity.
 */
export class MappedDocument extends DerivedDocument {
  private readonly map: (node: Node) => Node;
  private readonly mapped: WeakMap<Node, Node>;

  /** Views with the same `map` can share the cache `mapped`. */
  constructor(base: DocumentView, map: (node: Node) => Node, mapped = new WeakMap<Node, Node>()) {
    super(base);
    this.map = map;
    this.mapped = mapped;
  }

  override get root(): RootRecord {
    return this.get('root') as RootRecord;
  }

  get(id: string): Node | undefined {
    const source = this.base.get(id);
    if (!source) return undefined;
    return getOrMake(this.mapped, source, () => this.map(source));
  }
}
