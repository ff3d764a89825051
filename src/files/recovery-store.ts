import type { FileBinding } from '../core/editor/editor-types';
import { readMeta } from './format/read-document';
import { KeptDocuments, type StoredEntry } from './kept-documents';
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

export type StoredRecoveryEntry = StoredEntry<RecoveryEntry>;

const FOLDER = 'recovery';

/** Stores recovery copies. Each contains its entry, since the page may end before the index is changed. */
export class RecoveryStore {
  private readonly copies: KeptDocuments<RecoveryEntry>;

  constructor(backends: () => readonly StorageBackend[]) {
    this.copies = new KeptDocuments(backends, describeCopy);
  }

  /** Whether there is any place for copies. */
  get isAvailable(): boolean {
    return this.copies.backends().length > 0;
  }

  /** Saves a copy in the place of the last one with the same id. Rejects if no back end accepts it. */
  put(entry: RecoveryEntry, data: Uint8Array<ArrayBuffer>): Promise<void> {
    return this.copies.add(FOLDER, entry, data);
  }

  remove(id: string): Promise<void> {
    return this.copies.remove(FOLDER, id);
  }

  /** Returns all copies, newest first. If two have the same id, only the newer one. */
  async list(): Promise<StoredRecoveryEntry[]> {
    const entries = (await this.copies.list(FOLDER)).sort((a, b) => b.saved - a.saved);
    return entries.filter(({ id }, i) => entries.findIndex(entry => entry.id === id) === i);
  }

  read({ id, backend }: StoredRecoveryEntry): Promise<Blob | null> {
    return this.copies.read(FOLDER, id, backend);
  }
}

async function describeCopy(copy: Blob | null, id: string): Promise<RecoveryEntry> {
  const { recovery, saved } = copy ? await readMeta(copy) : {};
  const entry = { name: '', file: null, revision: 0, session: null, ...(recovery as object | undefined) };
  return { saved: Date.parse(String(saved)) || 0, ...entry, id };
}
