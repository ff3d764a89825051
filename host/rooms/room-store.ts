import { mkdirSync } from 'node:fs';
import { asBinary, open, type RootDatabase } from 'lmdb';

export type RoomKey = (string | number)[];

/** Where rooms are kept. A transaction is on the disk, whole, when it returns, and not at all when it throws. */
export class RoomStore {
  private readonly data: RootDatabase<unknown, RoomKey>;
  /** What a transaction is going to write, as bytes; nothing for what it removes. */
  private changes: Map<string, { key: RoomKey; bytes: Buffer | null }> | null = null;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    this.data = open({ path: folder, noSubdir: false, encoding: 'json' });
  }

  get isEmpty(): boolean {
    return !this.data.getKeysCount({ limit: 1 });
  }

  /**
   * Writes what `run` puts and removes. All processes take turns at writing, so it happens at the end, when it is known to
   * the last byte: however long somebody thinks about a drawing, the others wait for the disk alone. `holds` has the last
   * word then, when nobody else can write.
   */
  transaction<T>(run: () => T, holds = () => true): T {
    const changes: typeof this.changes = new Map();
    this.changes = changes;
    let result: T;
    try {
      result = run();
    } finally {
      this.changes = null;
    }
    if (changes.size)
      this.data.transactionSync(() => {
        if (!holds()) throw new Error('Another process has written meanwhile.');
        for (const { key, bytes } of changes.values())
          if (bytes) this.data.put(key, asBinary(bytes));
          else this.data.remove(key);
      });
    return result;
  }

  get<T>(key: RoomKey): T | undefined {
    const change = this.changes?.get(nameOf(key));
    if (!change) return this.data.get(key) as T | undefined;
    return change.bytes ? JSON.parse(change.bytes.toString()) : undefined;
  }

  /** How many bytes a value takes, which is known without reading it. */
  sizeOf(key: RoomKey): number {
    const change = this.changes?.get(nameOf(key));
    return (change ? change.bytes : this.data.getBinary(key))?.length ?? 0;
  }

  /** From one key up to another, without that; in a transaction, as it was before. */
  range<T>(start: RoomKey, end: RoomKey): { key: RoomKey; value: T }[] {
    return [...this.data.getRange({ start, end })] as { key: RoomKey; value: T }[];
  }

  keys(start: RoomKey, end: RoomKey): RoomKey[] {
    return [...this.data.getKeys({ start, end })];
  }

  put(key: RoomKey, value: unknown): void {
    this.putText(key, JSON.stringify(value));
  }

  /** The same with a value that is JSON already. */
  putText(key: RoomKey, text: string): void {
    this.changes!.set(nameOf(key), { key, bytes: Buffer.from(text) });
  }

  remove(key: RoomKey): void {
    this.changes!.set(nameOf(key), { key, bytes: null });
  }

  removeRange(start: RoomKey, end: RoomKey): void {
    for (const key of this.keys(start, end)) this.remove(key);
  }

  async close(): Promise<void> {
    await this.data.close();
  }
}

const nameOf = (key: RoomKey) => JSON.stringify(key);
