import { mkdirSync } from 'node:fs';
import { open, type RootDatabase } from 'lmdb';

export type RoomKey = (string | number)[];

/** Where rooms are kept. A transaction is on the disk, whole, when it returns, and not at all when it throws. */
export class RoomStore {
  private readonly data: RootDatabase<unknown, RoomKey>;
  private readonly isOwner: () => boolean;

  /** Of several processes that write to a store, `isOwner` holds for one: together they would damage it. */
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

  /** How many bytes a value takes, which is known without reading it. */
  sizeOf(key: RoomKey): number {
    return this.data.getBinary(key)?.length ?? 0;
  }

  /** From one key up to another, without that. */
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
