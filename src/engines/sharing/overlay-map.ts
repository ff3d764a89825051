import type { Node } from '../../core/document/node';

/** Where nodes are read and changed: the map of a document, of a room, or an overlay over one. */
export interface NodeStore {
  get(id: string): Node | undefined;
  set(id: string, node: Node): unknown;
  delete(id: string): unknown;
}

/** Changes over a map that itself stays as it is. */
export class OverlayMap implements NodeStore {
  /** What differs from the map below; nothing for a node that is gone. */
  readonly own = new Map<string, Node | undefined>();
  private readonly base: Pick<NodeStore, 'get'>;

  constructor(base: Pick<NodeStore, 'get'>) {
    this.base = base;
  }

  get(id: string): Node | undefined {
    return this.own.has(id) ? this.own.get(id) : this.base.get(id);
  }

  has(id: string): boolean {
    return !!this.get(id);
  }

  set(id: string, node: Node): void {
    this.own.set(id, node);
  }

  delete(id: string): void {
    this.own.set(id, undefined);
  }
}
