/*
 * Gives the app one set of libraries whose location follows the signed-in user. Each access goes
 * through `here()`, which compares the current place with the last one and, if they differ, leaves
 * the old `LibraryFolder` and makes a new one. Edits build a changed copy of a library and hand it
 * to the folder, which shows it at once and writes it either immediately or after a delay. Changes
 * in the current folder come back to the listeners, and failures of loading and delayed saving
 * become notifications.
 */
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

/** The user's libraries. They are stored in the cloud for signed-in users, or else in the browser. */
export class LibraryStore {
  /** Notifies other windows that they must reload. */
  onWritten?: () => void;
  private readonly app: App;
  private readonly listeners = new Set<() => void>();
  /**
   * Null until the libraries are first accessed. `place` tells apart cloud users who share the
   * same `location`.
   */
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

  /** Calls a listener whenever the libraries change. Returns a function that removes it. */
  onChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  async load(force = false): Promise<readonly Library[]> {
    // Kept in a variable because the user may change during the wait, and the getter would then
    // return another folder that isn't loaded.
    const { folder } = this;
    await folder.load(force);
    return folder.libraries;
  }

  get(id: string | null | undefined): Library | undefined {
    return id ? this.folder.get(id) : undefined;
  }

  /** Saves a changed library after a short delay. With `immediate`, saves now and rejects if that fails. */
  save(library: Library, { immediate = false } = {}): Promise<void> {
    // Must be a new object: the folder treats a library as unsaved when it isn't the same
    // reference as the stored one, so a change made in place would never be written.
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
    // Items get new ids too, so that an item id doesn't refer to both the original and the copy.
    const items = library.items.map(item => ({ ...item, id: newId('li') }));
    return this.add({ ...newLibrary(`${library.name} copy`), items });
  }

  addItems(id: string, items: readonly NewLibraryItem[]): LibraryItem[] {
    const library = this.get(id);
    if (!library) return [];
    const added = items.map(({ kind, name = '', data, thumb }) => ({
      id: newId('li'),
      kind,
      name,
      data,
      ...(thumb && { thumb }),
    }));
    // The items are in memory when this returns, so the caller can use the new ids right away. The
    // write follows later.
    void this.save({ ...library, items: [...library.items, ...added] });
    return added;
  }

  removeItems(id: string, itemIds: readonly string[]): void {
    this.changeItems(id, items => items.filter(item => !itemIds.includes(item.id)));
  }

  renameItem(id: string, itemId: string, name: string): void {
    this.changeItems(id, items => items.map(item => (item.id === itemId ? { ...item, name } : item)));
  }

  /**
   * `change` must return new objects for the items it alters and keep the others as they are.
   * Items are compared by reference to find what to write, so an item altered in place would be
   * missed.
   */
  changeItems(id: string, change: (items: readonly LibraryItem[]) => readonly LibraryItem[]): void {
    const library = this.get(id);
    if (library) void this.save({ ...library, items: change(library.items) });
  }

  /** Adds a parsed file as a new library. Never replaces an existing one. */
  async importLibrary(value: unknown): Promise<Library> {
    const library = normalizeLibrary(value);
    if (!library) throw new UserError('This file is not a Tessary library.');
    const isTaken = this.libraries.some(({ name }) => name === library.name);
    const name = isTaken ? `${library.name} (imported)` : library.name;
    // The id from the file is dropped, so importing the same file twice gives two libraries. The
    // name is only a label and may still repeat.
    return this.add({ ...library, id: newId('lib'), name });
  }

  /** Call when the page is closing. Starts pending writes, and stores their edits in case these fail. */
  leavePage(): void {
    // Noting comes first, because the writes may not finish before the page is gone. Their errors
    // are ignored for the same reason: the edits are already noted. Going through `current` avoids
    // making a folder just to leave it.
    this.current?.folder.noteUnsaved();
    void this.current?.folder.writeAll().catch(() => {});
  }

  private async add(library: Library): Promise<Library> {
    await this.save(library, { immediate: true });
    // Writing may have merged in changes from the file, so the folder's version is preferred to
    // the one passed in.
    return this.get(library.id) ?? library;
  }

  private get folder(): LibraryFolder {
    return this.here().folder;
  }

  /** Returns the current location, which changes when the user signs in or out. */
  private here() {
    const { cirrane, env, user } = this.app;
    const isCloud = !!cirrane?.fs && (env === 'app' || !!user);
    const location: LibraryLocation = isCloud ? 'cloud' : hasOriginPrivateFS() ? 'local' : 'memory';
    // For a user without a uuid but with the username ann this is `cloud ann`. Unwritten edits are
    // noted under this string, so they are taken up only when the same place returns.
    const place = isCloud ? `cloud ${user?.uuid ?? user?.username ?? ''}` : location;
    if (this.current?.place === place) return this.current;
    // Has to run before `current` is replaced, since it reads the old folder from there.
    this.leaveFolder();
    // Functions, so that only the backend for the chosen location is made.
    const backend = {
      cloud: () => makeCloudBackend(cirrane!, 'libraries'),
      local: () => makeOriginPrivateBackend('tessary-libraries'),
      memory: () => makeMemoryBackend(),
    }[location]();
    const folder = new LibraryFolder(backend, place, {
      changed: () => {
        // A folder that was left may still finish a read or write, and its changes no longer
        // concern the listeners. The set is copied so that listeners can be added or removed
        // during the loop without affecting it.
        if (this.current?.folder === folder) for (const listener of [...this.listeners]) listener();
      },
      written: () => this.onWritten?.(),
      failed: (what, error) => this.report(what, error),
    });
    this.current = { location, place, folder };
    return this.current;
  }

  /** Leaves a location. Writes pending edits only if it is local, since the cloud's user may have changed. */
  private leaveFolder(): void {
    const { location, folder } = this.current ?? {};
    // Notes the edits and cancels their timers first. The libraries still count as unsaved
    // afterwards, so `writeAll` finds them.
    folder?.leave();
    if (location === 'local') void folder!.writeAll().catch(error => this.report('save', error));
  }

  private report(what: 'read' | 'save', error: unknown): void {
    const subject = what === 'read' ? 'read the libraries' : 'save the library';
    const message = error instanceof Error ? error.message : String(error);
    this.app.notify(`Could not ${subject}: ${message}`, { error: true });
  }
}
