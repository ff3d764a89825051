/** An ordered map whose `version` rises with every store, delete and clear, so that caches can compare it. */
export class VersionedMap<K, V> extends Map<K, V> {
  version = 0;

  override set(key: K, value: V): this {
    this.version = (this.version ?? 0) + 1;
    return super.set(key, value);
  }

  override delete(key: K): boolean {
    this.version++;
    return super.delete(key);
  }

  override clear(): void {
    this.version++;
    super.clear();
  }
}

/** A set whose `version` rises whenever its members really change. */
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
