/*
 * Keeps files in a subfolder of the browser's origin private file system. Paths are split into
 * parts and walked one directory handle at a time, since this API has no lookup by path. Errors
 * for missing entries become empty results on the way out, and writing goes through a helper that
 * also accepts handles from elsewhere.
 */
import { jsonFiles, type StorageBackend, type StoredEntry } from './storage-backend';

/** Whether the page has a private file system. */
export function hasOriginPrivateFS(): boolean {
  return typeof globalThis.navigator?.storage?.getDirectory === 'function';
}

/** Stores files in the page's private file system, which only this browser can read. */
export function makeOriginPrivateBackend(folder = 'tessary'): StorageBackend {
  const walk = async (parts: string[], create: boolean): Promise<FileSystemDirectoryHandle> => {
    let dir = await navigator.storage.getDirectory();
    // The top folder is created even for reading, so that only the parts below it can turn out to
    // be missing.
    dir = await dir.getDirectoryHandle(folder, { create: true });
    for (const part of parts) dir = await dir.getDirectoryHandle(part, { create });
    return dir;
  };
  const split = (path: string) => {
    // Empty parts are dropped: 'a//b/one.bin' gives the name 'one.bin' and the parents 'a' and
    // 'b'.
    const parts = path.split('/').filter(Boolean);
    return { name: parts.pop() ?? '', parents: parts };
  };
  const blobs = {
    async readBlob(path: string): Promise<Blob | null> {
      const { name, parents } = split(path);
      try {
        // The awaits must stay inside the try; returning the bare promise would let its rejection
        // bypass the catch.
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

/** Replaces a file's content. The browser writes to a temporary file first. */
export async function writeToHandle(handle: FileSystemFileHandle, blob: Blob): Promise<void> {
  const stream = await handle.createWritable();
  try {
    await stream.write(blob);
  } catch (error) {
    // Abort discards what was written so far. Its own failure is swallowed so that the caller gets
    // the write error that caused it.
    await stream.abort().catch(() => {});
    throw error;
  }
  // The new content takes the file's place only on closing, so this must be awaited before the
  // write counts as done.
  await stream.close();
}

async function describe(handle: FileSystemHandle): Promise<StoredEntry> {
  const { name } = handle;
  if (handle.kind === 'directory') return { name, isDir: true, modified: 0, size: 0 };
  const { lastModified, size } = await (handle as FileSystemFileHandle).getFile();
  return { name, isDir: false, modified: lastModified, size };
}

/** Returns `nothing` if an entry is missing or of the wrong kind. Throws other errors. */
function unlessMissing<T>(error: unknown, nothing: T): T {
  // A type mismatch arises when a path leads through a file, or names a folder where a file is
  // expected.
  if (error instanceof DOMException && /^(?:NotFound|TypeMismatch)Error$/.test(error.name)) return nothing;
  throw error;
}
