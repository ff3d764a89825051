import { TaskQueue } from '../base/task-queue';
import type { StorageBackend } from './store/storage-backend';

/** An entry with the back end that stores its document. */
export type StoredEntry<Entry> = Entry & { backend: StorageBackend };

interface KeptEntry {
  id: string;
}

const EXTENSION = '.tessary';
/** Milliseconds to wait for other windows, so that one that hangs doesn't stop autosave. */
const LOCK_WAIT = 10_000;

const fileOf = (folder: string, id: string) => `${folder}/${id}${EXTENSION}`;
const indexOf = (folder: string) => `${folder}/index.json`;

/**
 * Stores documents that aren't the user's files, such as recovery copies, versions and templates, in folders
 * with an index each. A document is in the first back end that accepts it, and listed from all of them.
 * Several windows share the back ends, so each index is changed under a browser lock.
 */
export class KeptDocuments<Entry extends KeptEntry> {
  readonly backends: () => readonly StorageBackend[];
  private readonly describe: ((document: Blob | null, id: string) => Promise<Entry>) | undefined;
  /** A copy that is being removed must not take the next one with the same id along. */
  private readonly queue = new TaskQueue();

  /**
   * `describe` reads an entry from its document. With it, the folders also list documents that their index
   * lacks, because the page ended before it was changed.
   */
  constructor(
    backends: () => readonly StorageBackend[],
    describe?: (document: Blob | null, id: string) => Promise<Entry>,
  ) {
    this.backends = backends;
    this.describe = describe;
  }

  /**
   * Returns the entries of a folder in the order in which they were added. Skips back ends that can't be
   * reached.
   */
  async list(folder: string): Promise<StoredEntry<Entry>[]> {
    const lists = this.backends().map(async backend => {
      const entries = await this.entries(backend, folder).catch(() => []);
      return entries.map(entry => ({ ...entry, backend }));
    });
    return (await Promise.all(lists)).reverse().flat();
  }

  /**
   * Adds a document, or replaces the one with the same id. `choose` gets the folder's entries with the new one
   * last, and returns those to keep.
   */
  add(
    folder: string,
    entry: Entry,
    bytes: Uint8Array<ArrayBuffer>,
    choose: (entries: Entry[]) => Entry[] = entries => entries,
  ): Promise<void> {
    return this.queue.run(() => this.write(folder, entry, bytes, choose));
  }

  private async write(
    folder: string,
    entry: Entry,
    bytes: Uint8Array<ArrayBuffer>,
    choose: (entries: Entry[]) => Entry[],
  ): Promise<void> {
    let failure: unknown = new Error('No storage available for documents');
    const backends = this.backends();
    for (const backend of backends) {
      try {
        await backend.writeBlob(fileOf(folder, entry.id), new Blob([bytes]));
        const add = (entries: Entry[]) => choose([...without(entries, entry.id), entry]);
        for (const { id } of await this.change(backend, folder, add))
          await backend.remove(fileOf(folder, id));
      } catch (error) {
        failure = error;
        continue;
      }
      const others = backends.filter(other => other !== backend);
      await Promise.allSettled(others.map(other => this.removeFrom(other, folder, entry.id)));
      return;
    }
    throw failure;
  }

  /** Reads a document, first from the given back end. Returns null if none has it. */
  async read(folder: string, id: string, backend?: StorageBackend): Promise<Blob | null> {
    for (const each of backend ? [backend, ...this.backends()] : this.backends()) {
      const blob = await each.readBlob(fileOf(folder, id)).catch(() => null);
      if (blob) return blob;
    }
    return null;
  }

  remove(folder: string, id: string): Promise<void> {
    return this.queue.run(async () => {
      await Promise.all(this.backends().map(backend => this.removeFrom(backend, folder, id)));
    });
  }

  private async removeFrom(backend: StorageBackend, folder: string, id: string): Promise<void> {
    await this.change(backend, folder, entries => without(entries, id));
    await backend.remove(fileOf(folder, id));
  }

  /** Changes an index. Returns the entries that it no longer has. */
  private async change(
    backend: StorageBackend,
    folder: string,
    edit: (entries: Entry[]) => Entry[],
  ): Promise<Entry[]> {
    const rewrite = async (): Promise<Entry[]> => {
      const old = await indexedEntries<Entry>(backend, folder);
      const left = edit(old);
      if (left.length === old.length && left.every((entry, i) => entry === old[i])) return [];
      await backend.writeJSON(indexOf(folder), left);
      const ids = new Set(left.map(({ id }) => id));
      return old.filter(({ id }) => !ids.has(id));
    };
    const { locks } = navigator;
    if (!locks || backend.kind === 'memory') return rewrite();
    const signal = AbortSignal.timeout(LOCK_WAIT);
    return locks.request(`tessary-kept-${backend.kind}-${folder}`, { signal }, rewrite);
  }

  private async entries(backend: StorageBackend, folder: string): Promise<Entry[]> {
    const indexed = await indexedEntries<Entry>(backend, folder);
    if (!this.describe) return indexed;
    // A page that ended while it wrote its first copy leaves an empty file.
    const stored = (await backend.list(folder)).filter(({ name, size }) => size && name.endsWith(EXTENSION));
    const ids = new Set(stored.map(({ name }) => name.slice(0, -EXTENSION.length)));
    const entries = indexed.filter(({ id }) => ids.delete(id));
    for (const id of ids)
      entries.push(await this.describe(await backend.readBlob(fileOf(folder, id)).catch(() => null), id));
    return entries;
  }
}

const without = <Entry extends KeptEntry>(entries: readonly Entry[], id: string) =>
  entries.filter(entry => entry.id !== id);

async function indexedEntries<Entry extends KeptEntry>(
  backend: StorageBackend,
  folder: string,
): Promise<Entry[]> {
  const index = await backend.readJSON(indexOf(folder)).catch(error => {
    // A damaged index is replaced. One that can't be reached must not count as empty.
    if (error instanceof SyntaxError) return null;
    throw error;
  });
  return Array.isArray(index) ? index.filter(entry => typeof entry?.id === 'string') : [];
}
