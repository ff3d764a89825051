import { mkdirSync } from 'node:fs';
import { open, type RootDatabase } from 'lmdb';

export type RoomKey = (string | number)[];

/**
 * The database of a room. A transaction is completely on disk when it returns, and leaves no trace when it
 * throws.
 */
export class RoomStore {
  private readonly data: RootDatabase<unknown, RoomKey>;
  private readonly isOwner: () => boolean;

  /**
   * `isOwner` tells whether this process may still write. Two processes writing at once would damage the
   * store.
   */
  constructor(folder: string, isOwner = () => true) {
    this.isOwner = isOwner;
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.data = open({ path: folder, noSubdir: false, encoding: 'json' });
  }

  transaction<T>(run: () => T): T {
    return this.data.transactionSync(() => {
      const result = run();
      if (!this.isOwner()) throw new Error('The store belongs to another process by now.');
      return result;
    });
  }

  get<T>(key: RoomKey): T | undefined {
    return this.data.get(key) as T | undefined;
  }

  /** The size of a value in bytes, without reading it. */
  sizeOf(key: RoomKey): number {
    return this.data.getBinary(key)?.length ?? 0;
  }

  /** Returns entries from `start` up to but not including `end`. */
  range<T>(start: RoomKey, end: RoomKey): { key: RoomKey; value: T }[] {
    return [...this.data.getRange({ start, end })] as { key: RoomKey; value: T }[];
  }

  keys(start: RoomKey, end: RoomKey): RoomKey[] {
    return [...this.data.getKeys({ start, end })];
  }

  put(key: RoomKey, value: unknown): void {
    this.data.put(key, value);
  }

  remove(key: RoomKey): void {
    this.data.remove(key);
  }

  removeRange(start: RoomKey, end: RoomKey): void {
    for (const key of this.keys(start, end)) this.remove(key);
  }

  async close(): Promise<void> {
    await this.data.close();
  }
}
