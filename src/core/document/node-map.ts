import type { Node } from './node';
import { VersionedMap } from './versioned';

/**
 * The nodes of a document. A children list that was read never changes: an edit replaces it by a changed
 * copy. Until that copy is read, further edits change it in place, which keeps loops over thousands of
 * objects linear.
 */
export class NodeMap extends VersionedMap<string, Node> {
  /** Containers whose lists were created here and haven't been read since. */
  private readonly unread = new Set<string>();

  // biome-ignore lint/complexity/noUselessConstructor: entries would arrive before the fields exist
  constructor() {
    super();
  }

  override get(id: string): Node | undefined {
    if (this.unread.size) this.unread.delete(id);
    return super.get(id);
  }

  override set(id: string, node: Node): this {
    this.unread.delete(id);
    return super.set(id, node);
  }

  override values(): MapIterator<Node> {
    this.unread.clear();
    return super.values();
  }

  override entries(): MapIterator<[string, Node]> {
    this.unread.clear();
    return super.entries();
  }

  override [Symbol.iterator](): MapIterator<[string, Node]> {
    return this.entries();
  }

  override forEach(visit: (node: Node, id: string, map: Map<string, Node>) => void): void {
    this.unread.clear();
    super.forEach(visit);
  }

  /** Whether a node can have children. Like `parentIdOf`, this doesn't count as reading its list. */
  isContainer(id: string): boolean {
    return !!super.get(id)?.children;
  }

  parentIdOf(id: string): string | null | undefined {
    return super.get(id)?.parent;
  }

  /**
   * Replaces the children of a container by the result of `edit`, in a new record, so that caches notice. If
   * `isFree`, `edit` may change the list in place.
   */
  editChildren(id: string, edit: (list: string[], isFree: boolean) => string[]): void {
    const container = super.get(id)!;
    const children = edit(container.children!, this.unread.has(id));
    super.set(id, { ...container, children } as Node);
    this.unread.add(id);
  }
}
