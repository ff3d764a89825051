import type { StorageBackend } from './store/storage-backend';

const fileOf = (folder: string, id: string) => `${folder}/${id}.tessary`;
const indexOf = (folder: string) => `${folder}/index.json`;

/**
 * Whole documents that the program keeps beside the user's files, in folders that each have an index. A document goes to
 * the first back end that takes it; what others hold from earlier is found there. Windows share the back ends, so each
 * change of an index is made under a lock of the browser, one after the other.
 */
export class KeptDocuments<Entry extends { id: string }> {
  private readonly backends: () => readonly StorageBackend[];
  private queue: Promise<unknown> = Promise.resolve();

  constructor(backends: () => readonly StorageBackend[]) {
    this.backends = backends;
  }

  /** The entries of a folder in the order in which they were added; what can't be reached now is left out. */
  async list(folder: string): Promise<Entry[]> {
    const lists = this.backends().map(backend => this.entries(backend, folder).catch(() => []));
    return (await Promise.all(lists)).reverse().flat();
  }

  /** Adds a document. Of the folder's entries, the new one last, those stay that `choose` answers. */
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

  /** Puts another list in the place of an index; only then do the files go that it doesn't name any more. */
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
    const result = this.queue.then(change);
    this.queue = result.catch(() => {});
    return result;
  }

  private async entries(backend: StorageBackend, folder: string): Promise<Entry[]> {
    const index = await backend.readJSON(indexOf(folder)).catch(error => {
      // A damaged index is begun anew; one that can't be reached must not be taken for an empty one.
      if (error instanceof SyntaxError) return null;
      throw error;
    });
    return Array.isArray(index) ? index.filter(entry => typeof entry?.id === 'string') : [];
  }
}
