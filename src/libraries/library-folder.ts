import { TaskQueue } from '../base/task-queue';
import type { StorageBackend } from '../files/store/storage-backend';
import { isLibraryId, type Library, newLibrary, normalizeLibrary } from './library';
import { editsOf, withEdits } from './library-edits';
import { noteUnsaved, takeUnsaved } from './unsaved-edits';

/** Milliseconds after the last edit until the library is written. */
const REST = 400;

export interface FolderEvents {
  /** The libraries in memory have changed. */
  changed(): void;
  /** A file was written or removed. */
  written?(): void;
  failed(what: 'read' | 'save', error: unknown): void;
}

/**
 * The libraries in one location, each in its own file. Other windows write the same files, so edits are
 * merged into the current file under a lock.
 */
export class LibraryFolder {
  /** Sorted by name. */
  libraries: readonly Library[] = [];
  isLoaded = false;
  /** Whether the last read has failed. */
  private isStale = false;
  private isNoted = false;
  readonly backend: StorageBackend;
  private readonly place: string;
  private readonly events: FolderEvents;
  /** The libraries as last read or written. */
  private readonly stored = new Map<string, Library>();
  private readonly fileNames = new Map<string, string>();
  private readonly timers = new Map<string, ReturnType<typeof setTimeout>>();
  private loading: Promise<void> | null = null;
  /** Runs reads and writes one at a time, so that neither sees a partial state. */
  private readonly queue = new TaskQueue();

  /** `place` identifies the location and its user. */
  constructor(backend: StorageBackend, place: string, events: FolderEvents) {
    this.backend = backend;
    this.place = place;
    this.events = events;
  }

  get(id: string): Library | undefined {
    return this.libraries.find(library => library.id === id);
  }

  load(force = false): Promise<void> {
    if (this.isLoaded && !this.isStale && !force && !this.loading) return Promise.resolve();
    this.loading ??= this.queue
      .run(() => this.readAll())
      .finally(() => {
        this.loading = null;
        this.isLoaded = true;
        this.events.changed();
      });
    return this.loading;
  }

  /** Updates a library in memory, and writes it after a short delay. */
  save(library: Library): void {
    const { id } = library;
    this.show(library);
    clearTimeout(this.timers.get(id));
    const write = () => void this.write(id).catch(error => this.events.failed('save', error));
    this.timers.set(id, setTimeout(write, REST));
  }

  async saveNow(library: Library): Promise<void> {
    this.show(library);
    await this.write(library.id);
  }

  async remove(id: string): Promise<void> {
    this.cancelTimer(id);
    this.setLibraries(this.libraries.filter(library => library.id !== id));
    await this.queue.run(() => locked(id, () => this.backend.remove(this.fileName(id))));
    this.stored.delete(id);
    this.events.written?.();
  }

  /** Stores unwritten edits for the next page, since a page that is closing may not finish writing. */
  noteUnsaved(): void {
    if (this.backend.kind === 'memory') return;
    const edits = this.unsaved().map(library => editsOf(this.stored.get(library.id), library));
    if (edits.length || this.isNoted) noteUnsaved(this.place, edits);
    this.isNoted = edits.length > 0;
  }

  async writeAll(): Promise<void> {
    await Promise.all(this.unsaved().map(({ id }) => this.write(id)));
  }

  /** Cancels all pending writes. Their edits are stored for the next page. */
  leave(): void {
    this.noteUnsaved();
    for (const id of [...this.timers.keys()]) this.cancelTimer(id);
  }

  private unsaved(): Library[] {
    return this.libraries.filter(library => this.stored.get(library.id) !== library);
  }

  private async readAll(): Promise<void> {
    const read = await this.readFiles();
    this.isStale = !read;
    if (!read) return;
    const libraries = read.map(library => {
      const [own, before] = [this.get(library.id), this.stored.get(library.id)];
      this.stored.set(library.id, library);
      return own && own !== before ? withEdits(library, editsOf(before, own)) : library;
    });
    const found = new Set(libraries.map(({ id }) => id));
    const waiting = this.unsaved().filter(({ id }) => !found.has(id));
    for (const id of [...this.stored.keys()]) if (!found.has(id)) this.stored.delete(id);
    this.libraries = inOrder([...libraries, ...waiting]);
    this.takeUpEdits();
  }

  /** Reads all libraries and skips other files. Returns null if the folder can't be read. */
  private async readFiles(): Promise<Library[] | null> {
    const entries = await this.backend.list('').catch(error => this.events.failed('read', error));
    if (!entries) return null;
    const names = entries
      .filter(({ name, isDir }) => !isDir && name.endsWith('.json'))
      .map(({ name }) => name);
    const files = await Promise.all(names.map(name => this.backend.readJSON(name).catch(() => null)));
    this.fileNames.clear();
    const libraries: Library[] = [];
    const add = (library: Library, id: string, name: string): void => {
      this.fileNames.set(id, name);
      libraries.push({ ...library, id });
    };
    const copied: [Library, string][] = [];
    for (const [i, name] of names.entries()) {
      const library = normalizeLibrary(files[i]);
      const stem = name.slice(0, -'.json'.length);
      if (library && isLibraryId(stem)) add(library, stem, name);
      else if (library) copied.push([library, name]);
    }
    // A copied file may contain a library id that is already used.
    for (const [library, name] of copied)
      add(library, this.fileNames.has(library.id) ? newLibrary('').id : library.id, name);
    return libraries;
  }

  /** Applies the edits that an earlier page didn't finish writing. */
  private takeUpEdits(): void {
    for (const edits of takeUnsaved(this.place)) {
      const library = this.get(edits.id) ?? (edits.isNew && { ...newLibrary('Library'), id: edits.id });
      if (library) this.save(withEdits(library, edits));
    }
    this.noteUnsaved();
  }

  private write(id: string): Promise<void> {
    this.cancelTimer(id);
    return this.queue.run(async () => {
      const own = this.get(id);
      if (!own || own === this.stored.get(id)) return;
      const written = await locked(id, async () => {
        const file = normalizeLibrary(await this.readFile(id));
        const library = file ? withEdits({ ...file, id }, editsOf(this.stored.get(id), own)) : own;
        await this.backend.writeJSON(this.fileName(id), library);
        return library;
      });
      this.stored.set(id, written);
      const now = this.get(id);
      if (now) this.show(now === own ? written : withEdits(written, editsOf(own, now)));
      if (this.isNoted) this.noteUnsaved();
      this.events.written?.();
    });
  }

  /** Returns null for a file that isn't JSON. Throws if the file can't be read. */
  private async readFile(id: string): Promise<unknown> {
    try {
      return await this.backend.readJSON(this.fileName(id));
    } catch (error) {
      if (error instanceof SyntaxError) return null;
      throw error;
    }
  }

  private show(library: Library): void {
    this.setLibraries([...this.libraries.filter(({ id }) => id !== library.id), library]);
  }

  private setLibraries(libraries: readonly Library[]): void {
    this.libraries = inOrder(libraries);
    this.events.changed();
  }

  private fileName(id: string): string {
    return this.fileNames.get(id) ?? `${id}.json`;
  }

  private cancelTimer(id: string): void {
    clearTimeout(this.timers.get(id));
    this.timers.delete(id);
  }
}

const inOrder = (libraries: readonly Library[]) =>
  [...libraries].sort((a, b) => a.name.localeCompare(b.name));

/** Runs `work` while no other window can write the same library. */
function locked<T>(id: string, work: () => Promise<T>): Promise<T> {
  const locks = globalThis.navigator?.locks;
  return locks ? locks.request(`tessary-library-${id}`, work) : work();
}
