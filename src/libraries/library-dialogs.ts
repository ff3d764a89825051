/*
 * Joins the library commands to what the user sees: a question for a name, a confirmation or a
 * file comes first, and the store is called with the answer. A cancelled question ends the command
 * before the store changes anything. Export needs no store, since it turns the library object it
 * is given straight into a download.
 */
import { pluralCount } from '../base/plural-count';
import { downloadBlob, safeFileName } from '../files/deliver-files';
import { pickWithInput } from '../files/pick-files';
import type { App } from '../shell/app/app';
import { askName } from '../shell/ui/ask-name';
import type { Library, LibraryItem } from './library';
import type { LibraryStore } from './library-store';

/** Returns the new library, or null if the user cancels. */
export async function createLibrary(app: App, store: LibraryStore): Promise<Library | null> {
  const count = store.libraries.length;
  // With two libraries the suggestion is “Library 3”. It is only a count, so it may repeat an
  // existing name, which does no harm because libraries are told apart by id.
  const name = await askName(app, 'New Library', count ? `Library ${count + 1}` : 'My Library');
  return name ? store.create(name) : null;
}

export async function renameLibrary(app: App, store: LibraryStore, library: Library): Promise<void> {
  const name = await askName(app, 'Rename Library', library.name);
  if (name) await store.rename(library.id, name);
}

export async function renameItem(
  app: App,
  store: LibraryStore,
  library: Library,
  item: LibraryItem,
): Promise<void> {
  const name = await askName(app, 'Rename Asset', item.name);
  // Nothing to await here: the store writes item changes after a delay and reports a failure
  // itself, whereas renaming a library writes at once and rejects.
  if (name) store.renameItem(library.id, item.id, name);
}

/** Asks for confirmation and deletes a library. Returns whether it was deleted. */
export async function deleteLibrary(app: App, store: LibraryStore, library: Library): Promise<boolean> {
  const { id, name, items } = library;
  const sure = await app.dialogs.confirm({
    title: 'Delete Library',
    message: `Delete “${name}” and its ${pluralCount(items.length, 'asset')}? Documents that used them keep their artwork.`,
    okLabel: 'Delete',
    danger: true,
  });
  // Anything but an explicit `true` counts as a refusal, so a dismissed dialog deletes nothing.
  if (sure !== true) return false;
  await store.remove(id);
  return true;
}

export function exportLibrary(library: Library): Promise<void> {
  const blob = new Blob([JSON.stringify(library)], { type: 'application/json' });
  return downloadBlob(blob, `${safeFileName(library.name, 'Library')}.tqlibrary.json`);
}

/** Imports a library from a file that the user picks. */
export async function importLibrary(app: App, store: LibraryStore): Promise<Library | null> {
  const [file] = await pickWithInput('.json,application/json', { multiple: false });
  if (!file) return null;
  try {
    const library = await store.importLibrary(JSON.parse(await file.text()));
    app.notify(`Imported ${library.name}.`, { polite: true });
    return library;
  } catch (error) {
    // Covers a file that isn't JSON as well as one that the store rejects. An error with an empty
    // message gets the general text.
    const message = (error instanceof Error && error.message) || 'Could not import the library.';
    app.notify(message, { error: true });
    return null;
  }
}
