import { TaskQueue } from '../base/task-queue';
import type { StorageBackend } from './store/storage-backend';

const fileOf = (folder: string, id: string) => `${folder}/${id}.tessary`;
const indexOf = (folder: string) => `${folder}/index.json`;

/**
 * Stores documents that aren't the user's files, such as versions and templates, in folders with an index
 * each. A document is saved to the first back end that accepts it, and listed from all of them. Several
 * windows share the back ends, so each index is changed under a browser lock.
 */
export class KeptDocuments<Entry extends { id: string }> {
  private readonly backends: () => readonly StorageBackend[];
  private readonly queue = new TaskQueue();

  constructor(backends: () => readonly StorageBackend[]) {
    this.backends = backends;
  }

  /**
   * Returns the entries of a folder in the order in which they were added. Skips back ends that can't be
   * reached.
   */
  async list(folder: string): Promise<Entry[]> {
    const lists = this.backends().map(backend => this.entries(backend, folder).catch(() => []));
    return (await Promise.all(lists)).reverse().flat();
  }

  /** Adds a document. `choose` gets the folder's entries with the new one last, and returns those to keep. */
  async add(
    folder: string,
    entry: Entry,
    bytes: Uint8Array<ArrayBuffer>,
    choose: (entries: Entry[]) => Entry[] = entries => entries,
  ): Promise<void> {
    let failure: unknown = new Error('No storage available for documents');
    for (const backend of this.backends()) {
      try {
        await backend.writeBlob(fileOf(folder, entry.id), new Blob([bytes]));
        await this.change(backend, folder, entries => choose([...entries, entry]));
        return;
      } catch (error) {
        failure = error;
      }
    }
    throw failure;
  }

  async read(folder: string, id: string): Promise<Blob | null> {
    for (const backend of this.backends()) {
      const blob = await backend.readBlob(fileOf(folder, id)).catch(() => null);
      if (blob) return blob;
    }
    return null;
  }

  async remove(folder: string, id: string): Promise<void> {
    for (const backend of this.backends())
      await this.change(backend, folder, entries => entries.filter(entry => entry.id !== id));
  }

  /** Changes an index, then deletes the files that it no longer lists. */
  private change(
    backend: StorageBackend,
    folder: string,
    edit: (entries: Entry[]) => Entry[],
  ): Promise<void> {
    const rewrite = async (): Promise<void> => {
      const old = await this.entries(backend, folder);
      const left = edit(old);
      if (left.length === old.length && left.every((entry, i) => entry === old[i])) return;
      await backend.writeJSON(indexOf(folder), left);
      const ids = new Set(left.map(({ id }) => id));
      for (const { id } of old) if (!ids.has(id)) await backend.remove(fileOf(folder, id));
    };
    const { locks } = navigator;
    const change = () =>
      locks && backend.kind !== 'memory'
        ? locks.request(`tessary-kept-${backend.kind}-${folder}`, rewrite)
        : rewrite();
    return this.queue.run(change);
  }

  private async entries(backend: StorageBackend, folder: string): Promise<Entry[]> {
    const index = await backend.readJSON(indexOf(folder)).catch(error => {
      // A damaged index is replaced. One that can't be reached must not count as empty.
      if (error instanceof SyntaxError) return null;
      throw error;
    });
    return Array.isArray(index) ? index.filter(entry => typeof entry?.id === 'string') : [];
  }
}
