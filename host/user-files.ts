import { randomUUID } from 'node:crypto';
import { constants, type Stats } from 'node:fs';
import {
  access,
  chmod,
  link,
  lstat,
  mkdir,
  open,
  readdir,
  realpath,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import type { Readable } from 'node:stream';
import { TaskQueue } from '../src/base/task-queue';
import { isEntryName, numberedPath, resolveStoragePath } from '../src/files/store/storage-paths';
import { HostError, whenMissing } from './host-error';

/** What the page learns about a file or folder. Times are in seconds. */
export interface UserItem {
  path: string;
  name: string;
  is_dir: boolean;
  size: number;
  created: number;
  modified: number;
}

const MAX_FILE = 268_435_456;
const ONE_HOUR = 3_600_000;

/**
 * Unfinished files are written beside the ones they replace, since these may be on another disk than the
 * folder.
 */
const UNFINISHED = /^\.[0-9a-f-]{36}\.unfinished$/;

/**
 * The files of one person: real files in one folder, addressed as `/<username>/…` or relative to
 * `AppData/Tessary`. Nothing outside the folder can be reached, not even through links, and files are
 * replaced in one step.
 */
export class UserFiles {
  private readonly limit: string;
  private readonly home: string;
  /** The real path of the folder, with links resolved. */
  readonly folder: string;
  /** A subfolder that this person can't access. */
  private readonly closed: string | null;
  /** Files are replaced one after another, so that no replacement comes between another's check and its change. */
  private readonly replacements = new TaskQueue();

  private constructor(folder: string, username: string, closed: string | null) {
    this.folder = folder;
    this.closed = closed;
    this.limit = `/${username}`;
    this.home = `${this.limit}/AppData/Tessary`;
  }

  static async open(folder: string, username: string, closed: string | null = null): Promise<UserFiles> {
    await mkdir(join(folder, 'Documents'), { recursive: true });
    return new UserFiles(await realpath(folder), username, closed);
  }

  async stat(path: string): Promise<UserItem> {
    const full = this.resolve(path);
    const place = await this.place(full);
    return itemOf(full, await stat(place).catch(whenMissing));
  }

  /** Opens a file for reading. The stream keeps its version of the file even if that is replaced. */
  async read(path: string): Promise<Readable> {
    const place = await this.place(this.resolve(path));
    const stats = await stat(place).catch(whenMissing);
    if (!stats.isFile()) throw new HostError(400, 'is_directory', 'Is a directory');
    return (await open(place).catch(whenMissing)).createReadStream();
  }

  /** Returns the entries of a folder by name, or none if it doesn't exist or isn't a folder. */
  async list(path: string): Promise<UserItem[]> {
    const full = this.resolve(path);
    const place = await this.place(full);
    const names = await readdir(place).catch(error => {
      if (error.code === 'ENOENT' || error.code === 'ENOTDIR') return [];
      throw error;
    });
    const [unfinished, finished] = [names.filter(isUnfinished), names.filter(name => !isUnfinished(name))];
    await Promise.all(unfinished.map(name => removeWhenOld(join(place, name))));
    const items = finished.sort().map(name => this.stat(`${full}/${name}`).catch(() => null));
    return (await Promise.all(items)).filter(item => item !== null);
  }

  /**
   * Receives all data before it replaces the file. Throws if the existing file was modified at another time
   * than `unchangedSince`, in milliseconds; 0 replaces any version. `isNew` never replaces a file.
   */
  async write(
    path: string,
    data: Readable,
    { dedupeName = false, isNew = false, unchangedSince = 0 } = {},
  ): Promise<UserItem> {
    let full = this.resolve(path);
    await this.makeFolder(dirname(full));
    const part = join(dirname(await this.place(full)), `.${randomUUID()}.unfinished`);
    try {
      await fill(part, limited(data, MAX_FILE, 'File exceeds 256 MiB'));
      if (dedupeName) full = await this.moveToFreeName(part, full);
      const place = await this.place(full);
      if (isNew) await moveToNewName(part, place).catch(whenTaken);
      const isThere = dedupeName || isNew;
      const replaced = isThere
        ? stat(place)
        : this.replacements.run(() => replace(part, place, unchangedSince));
      const item = itemOf(full, await replaced);
      await flushFolder(dirname(place));
      return item;
    } finally {
      await rm(part, { force: true });
    }
  }

  async makeFolder(path: string): Promise<UserItem> {
    const full = this.resolve(path);
    const place = await this.place(full);
    await mkdir(place, { recursive: true }).catch(error => {
      if (error.code !== 'EEXIST' && error.code !== 'ENOTDIR') throw error;
      throw new HostError(409, 'conflict', 'A file is in the way of this folder.');
    });
    return this.stat(full);
  }

  async rename(path: string, newName: string): Promise<UserItem> {
    const full = this.resolve(path);
    if (full === this.limit || !isEntryName(newName))
      throw new HostError(400, 'invalid_name', 'Invalid rename');
    await this.stat(full);
    const from = await this.entry(full);
    const to = await this.allowed(join(dirname(from), newName));
    const siblings = await readdir(dirname(from)).catch(whenMissing);
    const plain = (name: string) => name.normalize().toLowerCase();
    const isTaken = (name: string) => name !== basename(from) && plain(name) === plain(newName);
    if (siblings.some(isTaken))
      throw new HostError(409, 'conflict', 'There is already an item of this name.');
    await rename(from, to).catch(whenMissing);
    return this.stat(`${dirname(full)}/${newName}`);
  }

  async delete(path: string, recursive: boolean): Promise<void> {
    const full = this.resolve(path);
    if (full === this.limit) throw new HostError(403, 'protected', 'Application root is protected');
    const place = await this.entry(full);
    const stats = await lstat(place).catch(whenMissing);
    if (stats.isDirectory() && !recursive && (await readdir(place)).length)
      throw new HostError(409, 'not_empty', 'The folder is not empty.');
    await rm(place, { recursive: true });
  }

  private resolve(path: string): string {
    // "." is another name for the folder itself, by which even the protected one could be deleted.
    if (path.split('/').includes('.')) throw new HostError(400, 'invalid_path', 'Invalid local path');
    try {
      return resolveStoragePath(path, this.home, this.limit);
    } catch (error) {
      throw new HostError(400, 'invalid_path', (error as Error).message);
    }
  }

  /** Returns the real path on disk, with links followed. Throws if it is outside the folder. */
  private async place(full: string): Promise<string> {
    const wanted = join(this.folder, full.slice(this.limit.length));
    let existing = wanted;
    let rest = '';
    for (;;) {
      const real = await realpath(existing).catch(() => null);
      if (real) {
        if (real !== this.folder && !real.startsWith(this.folder + sep))
          throw new HostError(403, 'forbidden', 'Outside application storage');
        const [name, ...inner] = rest.split(sep);
        const own = await nameIn(real, name);
        if (own === name) return this.allowed(join(real, rest));
        [existing, rest] = [join(real, own, ...inner), ''];
        continue;
      }
      // The disk may be disconnected. Its files aren't gone then, and no new ones may be written in their
      // place.
      if (existing === this.folder)
        throw new HostError(
          503,
          'unavailable',
          'The folder of your files is missing. Is its disk connected?',
        );
      rest = join(basename(existing), rest);
      existing = dirname(existing);
    }
  }

  /** The path of the entry itself. Links aren't followed. */
  private async entry(full: string): Promise<string> {
    const folder = await this.place(dirname(full));
    return this.allowed(join(folder, await nameIn(folder, basename(full))));
  }

  /** Returns the path unless it is in the closed folder. Compares inodes, since some disks ignore case. */
  private async allowed(place: string): Promise<string> {
    const [top] = relative(this.folder, place).split(sep);
    if (!this.closed || !top) return place;
    const [own, closed] = await Promise.all(
      [join(this.folder, top), this.closed].map(path => lstat(path, { bigint: true }).catch(() => null)),
    );
    if (own && own.ino === closed?.ino && own.dev === closed.dev)
      throw new HostError(403, 'forbidden', 'Outside application storage');
    return place;
  }

  /** Moves a file to the first free name. Safe when several are written at once. */
  private async moveToFreeName(part: string, wanted: string): Promise<string> {
    for (let i = 0; ; i++) {
      const free = i ? numberedPath(wanted, i) : wanted;
      try {
        await moveToNewName(part, await this.place(free));
        return free;
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
      }
    }
  }
}

/**
 * Returns the name that an entry has in a folder, which may be in another Unicode form, such as a letter and an
 * accent instead of "ü". Tries the two usual forms, since reading large folders takes long.
 */
async function nameIn(folder: string, name: string): Promise<string> {
  for (const form of new Set([name, name.normalize('NFC'), name.normalize('NFD')]))
    if (await lstat(join(folder, form)).catch(() => null)) return form;
  return name;
}

const isUnfinished = (name: string) => UNFINISHED.test(name);

/** Removes a partial file that an earlier host left behind. Newer ones may still be in progress. */
async function removeWhenOld(part: string): Promise<void> {
  const stats = await stat(part).catch(() => null);
  if (stats && Date.now() - stats.mtimeMs > ONE_HOUR) await rm(part, { force: true });
}

/** Writes a new file and flushes it to disk. */
async function fill(path: string, data: AsyncIterable<Buffer>): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await writeFile(file, data);
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Replaces a file and keeps its permissions. Throws if the target isn't writable. */
async function replace(part: string, target: string, unchangedSince: number): Promise<Stats> {
  const old = await stat(target).catch(() => null);
  if (old?.isDirectory()) throw new HostError(409, 'conflict', 'A folder has this name.');
  if (old && unchangedSince && Math.abs(old.mtimeMs - unchangedSince) > 1)
    throw new HostError(409, 'changed', 'The file was changed meanwhile.');
  if (old) {
    await access(target, constants.W_OK);
    await chmod(part, old.mode & 0o777);
  }
  await rename(part, target);
  return stat(target);
}

function whenTaken(error: NodeJS.ErrnoException): never {
  if (error.code !== 'EEXIST') throw error;
  throw new HostError(409, 'changed', 'There is already an item of this name.');
}

/** Moves a file. Throws if the name is taken. */
async function moveToNewName(part: string, target: string): Promise<void> {
  try {
    await link(part, target);
  } catch (error) {
    if (!/^(?:EPERM|ENOTSUP|EOPNOTSUPP|ENOSYS)$/.test(String((error as NodeJS.ErrnoException).code)))
      throw error;
    // Some disks have no hard links, such as most memory sticks. An empty file reserves the name there.
    await (await open(target, 'wx')).close();
    await rename(part, target);
  }
}

/** Flushes a folder's entries to disk, if the system supports it. */
async function flushFolder(path: string): Promise<void> {
  const folder = await open(path).catch(() => null);
  await folder?.sync().catch(() => {});
  await folder?.close();
}

/** Yields a request's data up to a limit. The rest stays readable, so that the page gets an answer. */
export async function* limited(
  data: Readable,
  limit: number,
  message: string,
): AsyncGenerator<Buffer, void, void> {
  let size = 0;
  for await (const chunk of data.iterator({ destroyOnReturn: false })) {
    size += chunk.length;
    if (size > limit) throw new HostError(413, 'too_large', message);
    yield chunk;
  }
}

function itemOf(path: string, stats: Stats): UserItem {
  return {
    path,
    name: basename(path),
    is_dir: stats.isDirectory(),
    size: stats.isDirectory() ? 0 : stats.size,
    created: stats.birthtimeMs / 1000,
    modified: stats.mtimeMs / 1000,
  };
}
