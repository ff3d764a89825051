import { jsonFiles, type StorageBackend, type StoredEntry } from './storage-backend';

/** Whether the page has a file system of its own. */
export function hasOriginPrivateFS(): boolean {
  return typeof globalThis.navigator?.storage?.getDirectory === 'function';
}

/** Files in a folder of the page's private file system, which only this browser on this device sees. */
export function makeOriginPrivateBackend(folder = 'tessary'): StorageBackend {
  const walk = async (parts: string[], create: boolean): Promise<FileSystemDirectoryHandle> => {
    let dir = await navigator.storage.getDirectory();
    dir = await dir.getDirectoryHandle(folder, { create: true });
    for (const part of parts) dir = await dir.getDirectoryHandle(part, { create });
    return dir;
  };
  const split = (path: string) => {
    const parts = path.split('/').filter(Boolean);
    return { name: parts.pop() ?? '', parents: parts };
  };
  const blobs = {
    async readBlob(path: string): Promise<Blob | null> {
      const { name, parents } = split(path);
      try {
        return await (await (await walk(parents, false)).getFileHandle(name)).getFile();
      } catch (error) {
        return unlessMissing(error, null);
      }
    },
    async writeBlob(path: string, blob: Blob): Promise<void> {
      const { name, parents } = split(path);
      const file = await (await walk(parents, true)).getFileHandle(name, { create: true });
      await writeToHandle(file, blob);
    },
  };
  return {
    kind: 'local',
    ...blobs,
    ...jsonFiles(blobs),
    async remove(path) {
      const { name, parents } = split(path);
      try {
        await (await walk(parents, false)).removeEntry(name, { recursive: true });
      } catch (error) {
        unlessMissing(error, undefined);
      }
    },
    async list(path) {
      const entries: StoredEntry[] = [];
      try {
        const dir = await walk(path.split('/').filter(Boolean), false);
        for await (const handle of dir.values()) entries.push(await describe(handle));
      } catch (error) {
        return unlessMissing(error, entries);
      }
      return entries;
    },
  };
}

/** Replaces a file's content. The browser writes beside the file and swaps the two when all is there. */
export async function writeToHandle(handle: FileSystemFileHandle, blob: Blob): Promise<void> {
  const stream = await handle.createWritable();
  try {
    await stream.write(blob);
  } catch (error) {
    await stream.abort().catch(() => {});
    throw error;
  }
  await stream.close();
}

async function describe(handle: FileSystemHandle): Promise<StoredEntry> {
  const { name } = handle;
  if (handle.kind === 'directory') return { name, isDir: true, modified: 0, size: 0 };
  const { lastModified, size } = await (handle as FileSystemFileHandle).getFile();
  return { name, isDir: false, modified: lastModified, size };
}

/** A missing part, or a folder where a file is expected, is nothing; any other failure is one. */
function unlessMissing<T>(error: unknown, nothing: T): T {
  if (error instanceof DOMException && /^(?:NotFound|TypeMismatch)Error$/.test(error.name)) return nothing;
  throw error;
}
