import { isFiniteNumber } from '../../base/numbers';

export interface StoredEntry {
  name: string;
  isDir: boolean;
  /** Milliseconds since 1970. */
  modified: number;
  size: number;
}

/**
 * A small file store for what the program keeps beside the documents: recovery copies and thumbnails. Paths are
 * relative, with "/" between their parts. What isn't there reads as null or lists as empty; every other failure
 * reaches the caller.
 */
export interface StorageBackend {
  readonly kind: 'cirrane' | 'local' | 'memory';
  readBlob(path: string): Promise<Blob | null>;
  /** Creates or replaces the file, with the folders that it needs. */
  writeBlob(path: string, blob: Blob): Promise<void>;
  /** The parsed file, or null for a missing or empty one; fails when it isn't JSON. */
  readJSON(path: string): Promise<unknown>;
  writeJSON(path: string, value: unknown): Promise<void>;
  /** Removes a file, or a folder with all it holds. */
  remove(path: string): Promise<void>;
  list(dir: string): Promise<StoredEntry[]>;
}

/** Times of the cloud are in seconds or in milliseconds; a missing one is 0. */
export function toMilliseconds(value: unknown): number {
  if (!isFiniteNumber(value) || value <= 0) return 0;
  return value < 1e12 ? value * 1000 : value;
}

/** The JSON half of a back end, over its files. */
export function jsonFiles(files: Pick<StorageBackend, 'readBlob' | 'writeBlob'>) {
  return {
    async readJSON(path: string): Promise<unknown> {
      const text = await (await files.readBlob(path))?.text();
      return text ? JSON.parse(text) : null;
    },
    writeJSON: (path: string, value: unknown): Promise<void> =>
      files.writeBlob(path, new Blob([JSON.stringify(value)], { type: 'application/json' })),
  };
}

/** Lasts as long as the page. */
export function makeMemoryBackend(initial: Iterable<[string, Blob]> = []): StorageBackend {
  const files = new Map(initial);
  const below = (dir: string) => (dir ? `${dir}/` : '');
  const blobs = {
    readBlob: async (path: string) => files.get(path) ?? null,
    writeBlob: async (path: string, blob: Blob) => void files.set(path, blob),
  };
  return {
    kind: 'memory',
    ...blobs,
    ...jsonFiles(blobs),
    async remove(path) {
      for (const each of [...files.keys()])
        if (each === path || each.startsWith(below(path))) files.delete(each);
    },
    async list(dir) {
      const entries = new Map<string, StoredEntry>();
      for (const path of files.keys()) {
        if (!path.startsWith(below(dir))) continue;
        const [name, ...more] = path.slice(below(dir).length).split('/');
        entries.set(name, { name, isDir: more.length > 0, modified: Date.now(), size: 0 });
      }
      return [...entries.values()];
    },
  };
}
