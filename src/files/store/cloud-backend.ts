/*
 * Adapts the cloud's file calls to the storage interface. Paths are placed under the base folder,
 * and an error that means a missing entry turns into null, an empty list or a removal that does
 * nothing, while other errors reach the caller. Writes go without that softening.
 */
import type { CloudItem, CloudSdk } from '../../shell/app/cloud-sdk';
import { joinPath } from '../format/file-names';
import { type StorageBackend, toMilliseconds } from './storage-backend';
import { isNotFoundError } from './storage-errors';

export const isFolder = (item: CloudItem): boolean => !!(item.is_dir ?? item.isDir);

/** Stores files in a folder of the user's cloud. */
export function makeCloudBackend({ fs }: CloudSdk, base = ''): StorageBackend {
  // An empty path stands for the base folder itself, so list('') lists it and remove('') deletes
  // it with its contents.
  const place = (path: string) => (path ? joinPath(base, path) : base);
  const readBlob = (path: string) => fs.read(place(path)).catch(nothingWhenMissing(null));
  const write = async (path: string, data: Blob | string) => {
    await fs.write(place(path), data, { overwrite: true, createMissingParents: true });
  };
  return {
    kind: 'cirrane',
    readBlob,
    writeBlob: write,
    async readJSON(path) {
      // Both a missing and an empty file end up falsy here and read as null, because JSON.parse
      // would throw on an empty string.
      const text = await (await readBlob(path))?.text();
      return text ? JSON.parse(text) : null;
    },
    writeJSON: (path, value) => write(path, JSON.stringify(value)),
    async remove(path) {
      await fs.delete(place(path), { recursive: true }).catch(nothingWhenMissing(undefined));
    },
    async list(dir) {
      const items = await fs.readdir(place(dir)).catch(nothingWhenMissing([]));
      return items.map(item => ({
        name: item.name,
        isDir: isFolder(item),
        modified: toMilliseconds(item.modified),
        size: item.size ?? 0,
      }));
    },
  };
}

function nothingWhenMissing<T>(nothing: T): (error: unknown) => T {
  return error => {
    if (isNotFoundError(error)) return nothing;
    throw error;
  };
}
