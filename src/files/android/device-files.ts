import { newUuid } from '../../base/new-uuid';
import type { CloudFileSystem, CloudItem, CloudKeyValueStore } from '../../shell/app/cloud-sdk';
import { baseName, parentPath } from '../format/file-names';
import { openDatabase, requested, runTransaction } from '../store/indexed-store';
import { isEntryName, numberedPath, resolveStoragePath } from '../store/storage-paths';

const ROOT = '/local-device/Tessary';
/** Files that the program creates by itself. They alone are no reason to ask for persistent storage. */
const KEPT_BY_PROGRAM = /^\/local-device\/Tessary\/(recovery|cache)\//;
const MAX_FILE = 268_435_456;
const MAX_ENTRIES = 50_000;
const MAX_VALUE = 2_097_152;

/** A file or folder as it is stored; times in milliseconds since 1970. */
interface Entry {
  path: string;
  name: string;
  is_dir: boolean;
  size: number;
  /** Stays the same when the file is overwritten. */
  uid: string;
  created: number;
  /** Increases with every write, even within one millisecond. */
  modified: number;
}

/**
 * The content of a file. Stored as bytes, since Safari stores no `Blob`s in private windows and sometimes
 * loses them in others. Earlier versions of the program stored `Blob`s.
 */
interface Content {
  bytes: ArrayBuffer;
  type: string;
}

type Reference = string | { uid: string };

export interface DeviceFiles {
  fs: Required<CloudFileSystem>;
  kv: CloudKeyValueStore;
}

/** Stores files, folders, and values in IndexedDB. Every operation is one transaction. */
export function createDeviceFiles(database = 'tessary-offline'): DeviceFiles {
  let connection: Promise<IDBDatabase> | null = null;
  const connect = () => {
    connection ??= openDatabase(database, db => {
      db.createObjectStore('files', { keyPath: 'path' }).createIndex('uid', 'uid', { unique: true });
      db.createObjectStore('blobs');
      db.createObjectStore('kv');
    }).catch(error => {
      connection = null;
      throw error;
    });
    return connection;
  };
  connect().catch(() => {});
  const run = async <T>(
    mode: IDBTransactionMode,
    stores: string[],
    work: (tx: IDBTransaction) => Promise<T>,
  ): Promise<T> => {
    const db = await connect();
    try {
      return await runTransaction(db, stores, mode, work);
    } catch (error) {
      if ((error as Error).name !== 'InvalidStateError') throw error;
      // Browsers close the database when the disk is full or fails. A new connection works once the disk
      // does.
      connection = null;
      return runTransaction(await connect(), stores, mode, work);
    }
  };
  let asked = false;
  /** Asks the browser to keep this storage. Otherwise it may be cleared when the disk is full. */
  const askToKeep = () => {
    if (!asked) navigator.storage?.persist?.().catch(() => {});
    asked = true;
  };
  const item = (entry: Entry): CloudItem & Entry => ({
    ...entry,
    created: entry.created / 1000,
    modified: entry.modified / 1000,
    read: () => fs.read(entry.path),
  });

  const find = async (reference: Reference): Promise<Entry> => {
    try {
      const path = typeof reference === 'object' ? null : resolve(reference);
      const entry = await run('readonly', ['files'], tx => {
        const files = tx.objectStore('files');
        return requested<Entry | undefined>(
          path === null ? files.index('uid').get((reference as { uid: string }).uid) : files.get(path),
        );
      });
      if (entry) return entry;
    } catch {
      // An invalid path is handled like a missing file.
    }
    throw notFound();
  };

  const fs: Required<CloudFileSystem> = {
    stat: async (reference: Reference) => item(await find(reference)),

    async read(reference: Reference) {
      const { path, is_dir } = await find(reference);
      if (is_dir) throw new Error('Is a directory');
      const data = await run('readonly', ['blobs'], tx =>
        requested<Content | Blob | undefined>(tx.objectStore('blobs').get(path)),
      );
      if (!data) throw notFound();
      return data instanceof Blob ? data : new Blob([data.bytes], { type: data.type });
    },

    async readdir(path = '') {
      const dir = resolve(path);
      const entries = await run('readonly', ['files'], tx => entriesBelow(tx, dir));
      return entries.filter(entry => parentPath(entry.path) === dir).map(item);
    },

    async write(path, data, { dedupeName = false, overwrite = true, unchangedSince = 0 } = {}) {
      const blob = data instanceof Blob ? data : new Blob([data]);
      if (blob.size > MAX_FILE) throw new Error('File exceeds 256 MiB');
      const wanted = resolve(path);
      if (!KEPT_BY_PROGRAM.test(wanted)) askToKeep();
      const content: Content = { bytes: await blob.arrayBuffer(), type: blob.type };
      const entry = await run('readwrite', ['files', 'blobs'], async tx => {
        const files = tx.objectStore('files');
        if ((await requested(files.count())) > MAX_ENTRIES) throw aborted();
        let free = wanted;
        let old = await entryAt(tx, free);
        for (let i = 1; old && dedupeName; i++) old = await entryAt(tx, (free = numberedPath(wanted, i)));
        if (old?.is_dir) throw aborted();
        if (old && !overwrite) throw changed();
        if (old && unchangedSince && Math.abs(old.modified - unchangedSince) > 1) throw changed();
        await makeParents(tx, free);
        const written = newEntry(free, false, old);
        written.size = blob.size;
        files.put(written);
        tx.objectStore('blobs').put(content, free);
        return written;
      });
      return item(entry);
    },

    async mkdir(path) {
      const dir = resolve(path);
      const entry = await run('readwrite', ['files'], async tx => {
        const old = await entryAt(tx, dir);
        if (old && !old.is_dir) throw aborted();
        await makeParents(tx, dir);
        const made = old ?? newEntry(dir, true);
        tx.objectStore('files').put(made);
        return made;
      });
      return item(entry);
    },

    async rename(path, newName) {
      const from = resolve(path);
      if (from === ROOT || !isEntryName(newName)) throw new Error('Invalid rename');
      const to = `${parentPath(from)}/${newName}`;
      if (to !== from) await run('readwrite', ['files', 'blobs'], tx => moveAll(tx, from, to));
      return fs.stat(to);
    },

    async delete(path, { recursive = false } = {}) {
      const target = resolve(path);
      if (target === ROOT) throw new Error('Application root is protected');
      await find(target);
      return run('readwrite', ['files', 'blobs'], async tx => {
        const below = await entriesBelow(tx, target);
        if (below.length && !recursive) throw aborted();
        for (const each of [target, ...below.map(entry => entry.path)]) {
          tx.objectStore('files').delete(each);
          tx.objectStore('blobs').delete(each);
        }
        return true;
      });
    },

    getReadURL: async (reference: Reference) => URL.createObjectURL(await fs.read(reference as string)),
  };

  const withValues = <T>(mode: IDBTransactionMode, work: (values: IDBObjectStore) => IDBRequest<T>) =>
    run(mode, ['kv'], tx => requested(work(tx.objectStore('kv'))));
  const kv: CloudKeyValueStore = {
    get: async key => (await withValues<unknown>('readonly', values => values.get(key))) ?? null,
    async set(key, value) {
      if ((JSON.stringify(value) ?? '').length > MAX_VALUE) throw new Error('KV limit exceeded');
      await withValues('readwrite', values => values.put(value, key));
      return true;
    },
    async del(key) {
      await withValues('readwrite', values => values.delete(key));
      return true;
    },
  };
  return { fs, kv };
}

const resolve = (path: unknown) => resolveStoragePath(path, ROOT);

const aborted = () => Object.assign(new Error('Storage transaction aborted'), { code: 'aborted' });

const changed = () => Object.assign(new Error('The file was changed meanwhile.'), { code: 'changed' });

const notFound = () => Object.assign(new Error('File not found'), { code: 'not_found' });

const entryAt = (tx: IDBTransaction, path: string) =>
  requested<Entry | undefined>(tx.objectStore('files').get(path));

/** Returns all entries in a folder and its subfolders, sorted by path. */
const entriesBelow = (tx: IDBTransaction, dir: string) =>
  // "0" is the character after "/", so this range covers all paths in the folder.
  requested<Entry[]>(tx.objectStore('files').getAll(IDBKeyRange.bound(`${dir}/`, `${dir}0`, true, true)));

function newEntry(path: string, isDir: boolean, old?: Entry): Entry {
  const now = Date.now();
  return {
    path,
    name: baseName(path),
    is_dir: isDir,
    size: 0,
    uid: old?.uid ?? newUuid(),
    created: old?.created ?? now,
    modified: old ? Math.max(now, old.modified + 1) : now,
  };
}

async function makeParents(tx: IDBTransaction, path: string): Promise<void> {
  for (let end = ROOT.length; end > 0 && end < path.length; end = path.indexOf('/', end + 1)) {
    const dir = path.slice(0, end);
    const entry = await entryAt(tx, dir);
    if (entry && !entry.is_dir) throw aborted();
    if (!entry) tx.objectStore('files').put(newEntry(dir, true));
  }
}

/** Moves an entry and everything below it. Throws if the new name is taken, ignoring case. */
async function moveAll(tx: IDBTransaction, from: string, to: string): Promise<void> {
  const [files, blobs] = [tx.objectStore('files'), tx.objectStore('blobs')];
  const moved = await entryAt(tx, from);
  const others = await entriesBelow(tx, parentPath(from));
  const taken = (entry: Entry) => entry.path !== from && entry.path.toLowerCase() === to.toLowerCase();
  if (!moved || others.some(taken)) throw aborted();
  for (const entry of [moved, ...(await entriesBelow(tx, from))]) {
    const path = to + entry.path.slice(from.length);
    const data = entry.is_dir ? undefined : await requested(blobs.get(entry.path));
    files.delete(entry.path);
    blobs.delete(entry.path);
    files.put({ ...entry, path, name: baseName(path), modified: Date.now() });
    if (data) blobs.put(data, path);
  }
}
