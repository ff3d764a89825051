import { isFiniteNumber } from '../../base/numbers';

export interface StoredEntry {
  name: string;
  isDir: boolean;
  /** Milliseconds since 1970. */
  modified: number;
  size: number;
}

/**
 * File storage for recovery copies, thumbnails, and the like. Paths are relative and use "/". Missing files
 * read as null, and missing folders list as empty. All other errors are thrown.
 */
export interface StorageBackend {
  readonly kind: 'cirrane' | 'local' | 'memory';
  readBlob(path: string): Promise<Blob | null>;
  /** Creates or replaces a file, and creates missing folders. */
  writeBlob(path: string, blob: Blob): Promise<void>;
  /** Returns the parsed file, or null if it is missing or empty. Throws if it isn't JSON. */
  readJSON(path: string): Promise<unknown>;
  writeJSON(path: string, value: unknown): Promise<void>;
  /** Removes a file, or a folder with its contents. */
  remove(path: string): Promise<void>;
  list(dir: string): Promise<StoredEntry[]>;
}

/** Converts a time of the cloud, in seconds or milliseconds. Returns 0 if it is missing. */
export function toMilliseconds(value: unknown): number {
  if (!isFiniteNumber(value) || value <= 0) return 0;
  return value < 1e12 ? value * 1000 : value;
}

/** Adds the JSON methods to a back end. */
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

/** Stores files in memory until the page closes. */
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
      for (const [path, { size }] of files) {
        if (!path.startsWith(below(dir))) continue;
        const [name, ...more] = path.slice(below(dir).length).split('/');
        entries.set(name, { name, isDir: more.length > 0, modified: Date.now(), size });
      }
      return [...entries.values()];
    },
  };
}
