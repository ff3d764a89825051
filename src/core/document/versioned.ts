/** Minimum number of changed keys that a map remembers. */
const REMEMBERED_CHANGES = 4096;

/**
 * An ordered map whose `version` rises with every change, so that caches can compare it. It also lists the
 * keys changed since a version, so that caches only have to update these.
 */
export class VersionedMap<K, V> extends Map<K, V> {
  version = 0;
  /** The keys of the latest changes, one per version. */
  private changed: K[] = [];

  override set(key: K, value: V): this {
    this.note(key);
    return super.set(key, value);
  }

  override delete(key: K): boolean {
    this.note(key);
    return super.delete(key);
  }

  override clear(): void {
    this.version++;
    this.changed = [];
    super.clear();
  }

  /**
   * Returns the keys changed since an earlier version, possibly repeated, or null if that was too many
   * changes ago.
   */
  changesSince(version: number): K[] | null {
    const { length } = this.changed;
    const count = this.version - version;
    return count <= length ? this.changed.slice(length - count) : null;
  }

  /** The constructor of `Map` stores its entries before the fields of this class exist. */
  private note(key: K): void {
    if (!this.changed) return;
    this.version++;
    if (this.changed.length >= 2 * REMEMBERED_CHANGES) this.changed = this.changed.slice(REMEMBERED_CHANGES);
    this.changed.push(key);
  }
}

/** A set whose `version` rises whenever its members change. */
export class VersionedSet<T> extends Set<T> {
  version = 0;

  constructor(members: Iterable<T> = []) {
    super();
    for (const member of members) super.add(member);
  }

  override add(member: T): this {
    if (!this.has(member)) this.version++;
    return super.add(member);
  }

  override delete(member: T): boolean {
    const removed = super.delete(member);
    if (removed) this.version++;
    return removed;
  }

  override clear(): void {
    if (this.size) this.version++;
    super.clear();
  }
}
