import type { FileBinding } from '../core/editor/editor-types';
import { readMeta } from './format/read-document';
import type { StorageBackend } from './store/storage-backend';

/** Which document a recovery copy stands for. */
export interface RecoveryEntry {
  id: string;
  name: string;
  file: (Pick<FileBinding, 'kind' | 'path' | 'handleId' | 'modified'> & { name: string | null }) | null;
  /** Milliseconds since 1970. */
  saved: number;
  revision: number;
  /** The page that wrote the copy. */
  session: string | null;
}

/** An entry with the back end that holds its copy. */
export type StoredRecoveryEntry = RecoveryEntry & { backend: StorageBackend };

const FOLDER = 'recovery';
const INDEX = `${FOLDER}/index.json`;
const LOCK_WAIT = 2000;

const copyPath = (id: string) => `${FOLDER}/${id}.tessary`;

/**
 * Copies of unsaved documents, in the first back end that takes them. Several pages share the back ends, so the
 * index is only changed under a lock of the browser; without one it stays as it is, and the next listing finds
 * the copy by itself.
 */
export class RecoveryStore {
  readonly backends: StorageBackend[];
  private queue: Promise<unknown> = Promise.resolve();

  constructor(backends: StorageBackend | readonly (StorageBackend | null | undefined)[]) {
    this.backends = [backends].flat().filter(backend => !!backend);
  }

  /** Settles once one back end holds the copy; fails when none takes it. */
  put(entry: RecoveryEntry, data: Uint8Array<ArrayBuffer> | Blob): Promise<void> {
    return this.enqueue(async () => {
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
    return this.enqueue(async () => {
      await Promise.all(this.backends.map(backend => removeFrom(backend, id)));
    });
  }

  /** All copies, newest first; of two with one id the newer. */
  list(): Promise<StoredRecoveryEntry[]> {
    return this.enqueue(async () => {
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

  /** The copy, from wherever it can be read; null when nothing can. */
  async read({ id, backend }: StoredRecoveryEntry): Promise<Blob | null> {
    for (const each of [backend, ...this.backends.filter(other => other !== backend)]) {
      const copy = await each.readBlob(copyPath(id)).catch(() => null);
      if (copy) return copy;
    }
    return null;
  }

  /** Whether a copy is still there: whoever was offered it may have dropped it. */
  async holds(id: string): Promise<boolean> {
    for (const backend of this.backends) {
      const copies = await backend.list(FOLDER).catch(() => []);
      if (copies.some(({ name }) => name === `${id}.tessary`)) return true;
    }
    return false;
  }

  private enqueue<T>(operation: () => Promise<T>): Promise<T> {
    const result = this.queue.then(operation);
    this.queue = result.catch(() => {});
    return result;
  }
}

async function removeFrom(backend: StorageBackend, id: string): Promise<void> {
  try {
    await backend.remove(copyPath(id));
    if ((await readIndex(backend)).some(entry => entry.id === id))
      await changeIndex(backend, entries => without(entries, id));
  } catch {
    // A copy that is left over is offered once more, which harms nobody.
  }
}

const without = (entries: RecoveryEntry[], id: string) => entries.filter(entry => entry.id !== id);

/** The index as far as its copies are there, and the copies that it doesn't know. */
async function entriesOf(backend: StorageBackend): Promise<RecoveryEntry[]> {
  const indexed = await readIndex(backend);
  const stored = await backend.list(FOLDER).catch(() => null);
  if (!stored) return indexed;
  // A page that was killed while it wrote its first copy leaves an empty file; memory knows no sizes.
  const isCopy = ({ name, size }: { name: string; size: number }) =>
    name.endsWith('.tessary') && (size > 0 || backend.kind === 'memory');
  const copies = new Set(stored.filter(isCopy).map(({ name }) => name.slice(0, -'.tessary'.length)));
  const entries = indexed.filter(entry => copies.delete(entry.id));
  for (const id of copies) entries.push(await describeCopy(backend, id));
  return entries;
}

/** A copy tells itself which document it stands for. */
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
