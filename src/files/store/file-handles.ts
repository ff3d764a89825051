import { newId } from '../../core/document/ids';
import { openDatabase, requested, runTransaction } from './indexed-store';
import { writeToHandle } from './private-backend';

interface PermissionHandle {
  queryPermission?(options: { mode: 'read' | 'readwrite' }): Promise<PermissionState>;
  requestPermission?(options: { mode: 'read' | 'readwrite' }): Promise<PermissionState>;
}

/** Stores the handles of local files, so that they can be opened again later. */
export const fileHandleStore = {
  /** Returns whether the handle was stored. */
  put: (id: string, handle: FileSystemFileHandle): Promise<boolean> =>
    withHandles('readwrite', store => requested(store.put(handle, id))).then(
      () => true,
      () => false,
    ),
  get: (id: string): Promise<FileSystemFileHandle | null> =>
    withHandles('readonly', store => requested<FileSystemFileHandle>(store.get(id))).then(
      handle => handle ?? null,
      () => null,
    ),
  /** Returns the id of a stored handle for the same file. */
  async find(handle: FileSystemFileHandle): Promise<string | null> {
    try {
      const [ids, handles] = await withHandles('readonly', store =>
        Promise.all([requested(store.getAllKeys()), requested<FileSystemFileHandle[]>(store.getAll())]),
      );
      for (const [i, stored] of handles.entries())
        if (await stored.isSameEntry?.(handle)) return String(ids[i]);
    } catch {
      // Without the database, no handle is known.
    }
    return null;
  },
  /** Returns the id of a handle, and stores it if necessary. Returns null if that fails. */
  async idOf(handle: FileSystemFileHandle): Promise<string | null> {
    const known = await fileHandleStore.find(handle);
    if (known) return known;
    const id = newId('h');
    return (await fileHandleStore.put(id, handle)) ? id : null;
  },
};

/** Whether the page may use the file. Asks the user if necessary. */
export async function ensureFilePermission(handle: FileSystemFileHandle): Promise<boolean> {
  const mode = 'readwrite';
  const file = handle as PermissionHandle;
  if (!file.queryPermission) return true;
  if ((await file.queryPermission({ mode })) === 'granted') return true;
  return (await file.requestPermission?.({ mode })) === 'granted';
}

/** Whether the browser can open and save local files directly. It can't for pages in frames. */
export function hasLocalFilePickers(): boolean {
  try {
    return 'showSaveFilePicker' in window && 'showOpenFilePicker' in window && window.self === window.top;
  } catch {
    return false;
  }
}

/**
 * Overwrites a local file. Throws an error with the code `changed` if it was modified at another time than
 * `unchangedSince`. Windows that save at the same time take turns.
 */
export async function replaceContent(
  handle: FileSystemFileHandle,
  content: Blob,
  unchangedSince = 0,
): Promise<void> {
  const replace = async () => {
    if (unchangedSince && (await handle.getFile()).lastModified !== unchangedSince)
      throw Object.assign(new Error('The file was changed meanwhile.'), { code: 'changed' });
    await writeToHandle(handle, content);
  };
  const { locks } = navigator;
  await (locks ? locks.request(`tessary-file:${handle.name}`, replace) : replace());
}

async function withHandles<T>(
  mode: IDBTransactionMode,
  work: (store: IDBObjectStore) => Promise<T>,
): Promise<T> {
  const db = await openDatabase('tessary-handles', created => created.createObjectStore('handles'));
  try {
    return await runTransaction(db, ['handles'], mode, tx => work(tx.objectStore('handles')));
  } finally {
    db.close();
  }
}
