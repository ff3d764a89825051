import { TaskQueue } from '../base/task-queue';
import type { FileBinding } from '../core/editor/editor-types';
import { readMeta } from './format/read-document';
import type { StorageBackend } from './store/storage-backend';

/** Describes a recovery copy and its document. */
export interface RecoveryEntry {
  id: string;
  name: string;
  file: (Pick<FileBinding, 'kind' | 'path' | 'handleId' | 'modified'> & { name: string | null }) | null;
  /** Milliseconds since 1970. */
  saved: number;
  revision: number;
  /** The session that wrote the copy. */
  session: string | null;
}

/** An entry with the back end that stores its copy. */
export type StoredRecoveryEntry = RecoveryEntry & { backend: StorageBackend };

const FOLDER = 'recovery';
const INDEX = `${FOLDER}/index.json`;
const LOCK_WAIT = 2000;

const copyPath = (id: string) => `${FOLDER}/${id}.tessary`;

/**
 * Stores recovery copies in the first back end that accepts them. Several pages share the back ends, so the
 * index is only changed under a browser lock. If that isn't available, the index stays unchanged, and `list`
 * finds the copy by its file.
 */
export class RecoveryStore {
  private readonly backends: readonly StorageBackend[];
  private readonly queue = new TaskQueue();

  constructor(backends: readonly StorageBackend[]) {
    this.backends = backends;
  }

  /** Saves a copy. Rejects if no back end accepts it. */
  put(entry: RecoveryEntry, data: Uint8Array<ArrayBuffer> | Blob): Promise<void> {
    return this.queue.run(async () => {
      let failure: unknown = new Error('No storage available for recovery data');
      for (const backend of this.backends) {
        try {
          await backend.writeBlob(copyPath(entry.id), data instanceof Blob ? data : new Blob([data]));
          await changeIndex(backend, entries => [...without(entries, entry.id), entry]);
        } catch (error) {
          failure = error;
          continue;
        }
        const others = this.backends.filter(other => other !== backend);
        await Promise.all(others.map(other => removeFrom(other, entry.id)));
        return;
      }
      throw failure;
    });
  }

  remove(id: string): Promise<void> {
    return this.queue.run(async () => {
      await Promise.all(this.backends.map(backend => removeFrom(backend, id)));
    });
  }

  /** Returns all copies, newest first. If two have the same id, only the newer one. */
  list(): Promise<StoredRecoveryEntry[]> {
    return this.queue.run(async () => {
      const newest = new Map<string, StoredRecoveryEntry>();
      for (const backend of this.backends) {
        for (const entry of await entriesOf(backend)) {
          const known = newest.get(entry.id);
          if (!known || entry.saved > known.saved) newest.set(entry.id, { ...entry, backend });
        }
      }
      return [...newest.values()].sort((a, b) => b.saved - a.saved);
    });
  }

  /** Reads a copy from any back end that has it. Returns null if none can. */
  async read({ id, backend }: StoredRecoveryEntry): Promise<Blob | null> {
    for (const each of [backend, ...this.backends.filter(other => other !== backend)]) {
      const copy = await each.readBlob(copyPath(id)).catch(() => null);
      if (copy) return copy;
    }
    return null;
  }

  /** Whether a copy still exists. Another page may have offered and removed it. */
  async holds(id: string): Promise<boolean> {
    for (const backend of this.backends) {
      const copies = await backend.list(FOLDER).catch(() => []);
      if (copies.some(({ name }) => name === `${id}.tessary`)) return true;
    }
    return false;
  }
}

async function removeFrom(backend: StorageBackend, id: string): Promise<void> {
  try {
    await backend.remove(copyPath(id));
    if ((await readIndex(backend)).some(entry => entry.id === id))
      await changeIndex(backend, entries => without(entries, id));
  } catch {
    // At worst, the copy is offered again.
  }
}

const without = (entries: RecoveryEntry[], id: string) => entries.filter(entry => entry.id !== id);

/** Returns the entries of the index whose copies exist, and of copies that are missing in the index. */
async function entriesOf(backend: StorageBackend): Promise<RecoveryEntry[]> {
  const indexed = await readIndex(backend);
  const stored = await backend.list(FOLDER).catch(() => null);
  if (!stored) return indexed;
  // A page that crashed while writing its first copy leaves an empty file. The memory back end knows no
  // sizes.
  const isCopy = ({ name, size }: { name: string; size: number }) =>
    name.endsWith('.tessary') && (size > 0 || backend.kind === 'memory');
  const copies = new Set(stored.filter(isCopy).map(({ name }) => name.slice(0, -'.tessary'.length)));
  const entries = indexed.filter(entry => copies.delete(entry.id));
  for (const id of copies) entries.push(await describeCopy(backend, id));
  return entries;
}

/** Reads an entry from the copy itself. */
async function describeCopy(backend: StorageBackend, id: string): Promise<RecoveryEntry> {
  const copy = await backend.readBlob(copyPath(id)).catch(() => null);
  const { recovery, saved } = copy ? await readMeta(copy) : {};
  const entry = { name: '', file: null, revision: 0, session: null, ...(recovery as object | undefined) };
  return { saved: Date.parse(String(saved)) || 0, ...entry, id };
}

async function readIndex(backend: StorageBackend): Promise<RecoveryEntry[]> {
  const index = await backend.readJSON(INDEX).catch(() => null);
  if (!Array.isArray(index)) return [];
  return index
    .filter(entry => typeof entry?.id === 'string')
    .map(entry => ({ ...entry, saved: Number(entry.saved) || 0 }));
}

async function changeIndex(
  backend: StorageBackend,
  change: (entries: RecoveryEntry[]) => RecoveryEntry[],
): Promise<void> {
  const rewrite = async () => backend.writeJSON(INDEX, change(await readIndex(backend)));
  if (backend.kind === 'memory') return rewrite();
  const { locks } = navigator;
  if (!locks) return;
  try {
    await locks.request(
      `tessary-recovery-${backend.kind}`,
      { signal: AbortSignal.timeout(LOCK_WAIT) },
      rewrite,
    );
  } catch (error) {
    if ((error as Error).name !== 'TimeoutError' && (error as Error).name !== 'AbortError') throw error;
  }
}
