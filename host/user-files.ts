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
import { isEntryName, numberedPath, resolveStoragePath } from '../src/files/store/storage-paths';
import { HostError, whenMissing } from './host-error';

/** What the page learns about a file or folder; times in seconds. */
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

/** Unfinished files lie beside those that they replace, which may be on another disk than the folder. */
const UNFINISHED = /^\.[0-9a-f-]{36}\.unfinished$/;

/**
 * The files of one person: real ones in one folder of the disk, named as `/<username>/…`, or relative to
 * `AppData/Tessary`. Nothing outside the folder can be reached, through links neither, and a file is replaced
 * whole or not at all.
 */
export class UserFiles {
  private readonly limit: string;
  private readonly home: string;
  /** The folder without links in its own path. */
  readonly folder: string;
  /** A folder within it that is not this person's. */
  private readonly closed: string | null;
  /** The last replacement of a file: none comes between another one's look at a file and its change. */
  private replacing: Promise<unknown> = Promise.resolve();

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

  /** One version of the file, also when another one takes its place meanwhile. */
  async read(path: string): Promise<Readable> {
    const place = await this.place(this.resolve(path));
    const stats = await stat(place).catch(whenMissing);
    if (!stats.isFile()) throw new HostError(400, 'is_directory', 'Is a directory');
    return (await open(place).catch(whenMissing)).createReadStream();
  }

  /** The entries of a folder by name; none for what is no folder, or not there. */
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
   * Takes all data first, and only then puts the file in its place. It stays out when the one there was written at
   * another time than `unchangedSince`, in milliseconds; 0 replaces any. `isNew` replaces none.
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
      const replaced = isThere ? stat(place) : this.inTurn(() => replace(part, place, unchangedSince));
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
    const target = `${dirname(full)}/${newName}`;
    const [from, to] = [await this.entry(full), await this.entry(target)];
    const siblings = await readdir(dirname(from)).catch(whenMissing);
    const isTaken = (name: string) => name !== basename(from) && name.toLowerCase() === newName.toLowerCase();
    if (siblings.some(isTaken))
      throw new HostError(409, 'conflict', 'There is already an item of this name.');
    await rename(from, to).catch(whenMissing);
    return this.stat(target);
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
    // On a disk "." is another name of the folder, under which even the protected one could be deleted.
    if (path.split('/').includes('.')) throw new HostError(400, 'invalid_path', 'Invalid local path');
    try {
      return resolveStoragePath(path, this.home, this.limit);
    } catch (error) {
      throw new HostError(400, 'invalid_path', (error as Error).message);
    }
  }

  /** Where a path lies on the disk, with all links followed; refused when they lead out of the folder. */
  private async place(full: string): Promise<string> {
    const wanted = join(this.folder, full.slice(this.limit.length));
    let existing = wanted;
    let rest = '';
    for (;;) {
      const real = await realpath(existing).catch(() => null);
      if (real) {
        if (real !== this.folder && !real.startsWith(this.folder + sep))
          throw new HostError(403, 'forbidden', 'Outside application storage');
        return this.allowed(join(real, rest));
      }
      // Its disk may be unplugged. The files aren't gone, then, and no new ones may be written in their place.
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

  /** The entry itself, where it is about a link and not about what that leads to. */
  private async entry(full: string): Promise<string> {
    return this.allowed(join(await this.place(dirname(full)), basename(full)));
  }

  /** The same place, unless it lies in the closed folder, by whatever name: some disks tell no case apart. */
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

  private inTurn<T>(replacement: () => Promise<T>): Promise<T> {
    const done = this.replacing.then(replacement);
    this.replacing = done.catch(() => {});
    return done;
  }

  /** Two writers never get the same name. */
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

const isUnfinished = (name: string) => UNFINISHED.test(name);

/** Removes what a host left half written when it was ended; another one may still be writing the newest. */
async function removeWhenOld(part: string): Promise<void> {
  const stats = await stat(part).catch(() => null);
  if (stats && Date.now() - stats.mtimeMs > ONE_HOUR) await rm(part, { force: true });
}

/** Writes a new file and waits until all of it is on the disk. */
async function fill(path: string, data: AsyncIterable<Buffer>): Promise<void> {
  const file = await open(path, 'wx');
  try {
    await writeFile(file, data);
    await file.sync();
  } finally {
    await file.close();
  }
}

/** Puts a file in another one's place, with the rights of that one; what may not be written stays. */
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

/** Fails when the name is taken. */
async function moveToNewName(part: string, target: string): Promise<void> {
  try {
    await link(part, target);
  } catch (error) {
    if (!/^(?:EPERM|ENOTSUP|EOPNOTSUPP|ENOSYS)$/.test(String((error as NodeJS.ErrnoException).code)))
      throw error;
    // Disks without links, as most memory sticks are: an empty file takes the name first.
    await (await open(target, 'wx')).close();
    await rename(part, target);
  }
}

/** Waits until a folder's list of names is on the disk, where the system can tell. */
async function flushFolder(path: string): Promise<void> {
  const folder = await open(path).catch(() => null);
  await folder?.sync().catch(() => {});
  await folder?.close();
}

/** What a page sends, up to a limit. A refused rest stays to be taken, so that the page gets an answer. */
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
