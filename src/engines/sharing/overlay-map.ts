import type { Node } from '../../core/document/node';

/** Reads and writes nodes or data about them. Either a map or an overlay over one. */
export interface Store<T> {
  get(id: string): T | undefined;
  set(id: string, value: T): unknown;
  delete(id: string): unknown;
}

export type NodeStore = Store<Node>;

/** Stores changes to a map without changing the map itself. */
export class OverlayMap<T = Node> implements Store<T> {
  /** The changed entries; undefined for deleted ones. */
  readonly own = new Map<string, T | undefined>();
  private readonly base: Pick<Store<T>, 'get'>;

  constructor(base: Pick<Store<T>, 'get'>) {
    this.base = base;
  }

  get(id: string): T | undefined {
    return this.own.has(id) ? this.own.get(id) : this.base.get(id);
  }

  has(id: string): boolean {
    return !!this.get(id);
  }

  set(id: string, value: T): void {
    this.own.set(id, value);
  }

  delete(id: string): void {
    this.own.set(id, undefined);
  }
}
