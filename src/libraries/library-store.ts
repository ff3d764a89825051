import { UserError } from '../base/user-error';
import { newId } from '../core/document/ids';
import { makeCloudBackend } from '../files/store/cloud-backend';
import { hasOriginPrivateFS, makeOriginPrivateBackend } from '../files/store/private-backend';
import { makeMemoryBackend, type StorageBackend } from '../files/store/storage-backend';
import type { App } from '../shell/app/app';
import { type Library, type LibraryItem, type NewLibraryItem, newLibrary, normalizeLibrary } from './library';
import { LibraryFolder } from './library-folder';

declare module '../shell/app/app' {
  interface AppExtras {
    libraries?: LibraryStore;
  }
}

export type LibraryLocation = 'cloud' | 'local' | 'memory';

/** The user's libraries, wherever they are kept: in the cloud for those who are signed in, else in the browser. */
export class LibraryStore {
  /** Tells other windows that they have to read again. */
  onWritten?: () => void;
  private readonly app: App;
  private readonly listeners = new Set<() => void>();
  private current: { location: LibraryLocation; place: string; folder: LibraryFolder } | null = null;

  constructor(app: App) {
    this.app = app;
  }

  get libraries(): readonly Library[] {
    return this.folder.libraries;
  }

  get loaded(): boolean {
    return this.folder.isLoaded;
  }

  get backend(): StorageBackend {
    return this.folder.backend;
  }

  get location(): LibraryLocation {
    return this.here().location;
  }

  /** Has a listener called whenever the libraries have changed; answers how to end that. */
  onChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  async load(force = false): Promise<readonly Library[]> {
    const { folder } = this;
    await folder.load(force);
    return folder.libraries;
  }

  get(id: string | null | undefined): Library | undefined {
    return id ? this.folder.get(id) : undefined;
  }

  /** Keeps a changed record of a library: soon, or at once with a promise that fails where that does. */
  save(library: Library, { immediate = false } = {}): Promise<void> {
    const changed = { ...library, modified: Date.now() };
    if (immediate) return this.folder.saveNow(changed);
    this.folder.save(changed);
    return Promise.resolve();
  }

  create(name: string): Promise<Library> {
    return this.add(newLibrary(name));
  }

  remove(id: string): Promise<void> {
    return this.folder.remove(id);
  }

  async rename(id: string, name: string): Promise<void> {
    const library = this.get(id);
    if (library) await this.save({ ...library, name }, { immediate: true });
  }

  async duplicate(id: string): Promise<Library | null> {
    const library = this.get(id);
    if (!library) return null;
    const items = library.items.map(item => ({ ...item, id: newId('li') }));
    return this.add({ ...newLibrary(`${library.name} copy`), items });
  }

  addItems(id: string, items: readonly NewLibraryItem[]): LibraryItem[] {
    const library = this.get(id);
    if (!library) return [];
    const added = items.map(({ kind, name = '', data, thumb }) => ({
      ...{ id: newId('li'), kind, name, data },
      ...(thumb && { thumb }),
    }));
    void this.save({ ...library, items: [...library.items, ...added] });
    return added;
  }

  removeItems(id: string, itemIds: readonly string[]): void {
    this.changeItems(id, items => items.filter(item => !itemIds.includes(item.id)));
  }

  renameItem(id: string, itemId: string, name: string): void {
    this.changeItems(id, items => items.map(item => (item.id === itemId ? { ...item, name } : item)));
  }

  changeItems(id: string, change: (items: readonly LibraryItem[]) => readonly LibraryItem[]): void {
    const library = this.get(id);
    if (library) void this.save({ ...library, items: change(library.items) });
  }

  /** Takes over a parsed file as a library of its own, which never replaces another one. */
  async importLibrary(value: unknown): Promise<Library> {
    const library = normalizeLibrary(value);
    if (!library) throw new UserError('This file is not a Tessary library.');
    const isTaken = this.libraries.some(({ name }) => name === library.name);
    const name = isTaken ? `${library.name} (imported)` : library.name;
    return this.add({ ...library, id: newId('lib'), name });
  }

  /** The page is being left: what waits is written, and noted in case that there is no time. */
  leavePage(): void {
    this.current?.folder.noteUnsaved();
    void this.current?.folder.writeAll().catch(() => {});
  }

  private async add(library: Library): Promise<Library> {
    await this.save(library, { immediate: true });
    return this.get(library.id) ?? library;
  }

  private get folder(): LibraryFolder {
    return this.here().folder;
  }

  /** Who signs in or out has other libraries from then on. */
  private here() {
    const { cirrane, env, user } = this.app;
    const isCloud = !!cirrane?.fs && (env === 'app' || !!user);
    const location: LibraryLocation = isCloud ? 'cloud' : hasOriginPrivateFS() ? 'local' : 'memory';
    const place = isCloud ? `cloud ${user?.uuid ?? user?.username ?? ''}` : location;
    if (this.current?.place === place) return this.current;
    this.leaveFolder();
    const backend = {
      cloud: () => makeCloudBackend(cirrane!, 'libraries'),
      local: () => makeOriginPrivateBackend('tessary-libraries'),
      memory: () => makeMemoryBackend(),
    }[location]();
    const folder = new LibraryFolder(backend, place, {
      changed: () => {
        if (this.current?.folder === folder) for (const listener of [...this.listeners]) listener();
      },
      written: () => this.onWritten?.(),
      failed: (what, error) => this.report(what, error),
    });
    this.current = { location, place, folder };
    return this.current;
  }

  /** What waits belongs to the place that it was made in. The cloud answers to somebody else by now. */
  private leaveFolder(): void {
    const { location, folder } = this.current ?? {};
    folder?.leave();
    if (location === 'local') void folder!.writeAll().catch(error => this.report('save', error));
  }

  private report(what: 'read' | 'save', error: unknown): void {
    const subject = what === 'read' ? 'read the libraries' : 'save the library';
    const message = error instanceof Error ? error.message : String(error);
    this.app.notify(`Could not ${subject}: ${message}`, { error: true });
  }
}
