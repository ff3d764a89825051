import { pluralCount } from '../../base/plural-count';
import { UserError } from '../../base/user-error';
import { newId } from '../../core/document/ids';
import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';

/** A named collection of items that the user keeps outside of any document. */
export interface UserLibrary<Item = unknown> {
  id: string;
  name: string;
  items: Item[];
}

export type UserLibraryKind = 'swatches' | 'graphicStyles' | 'brushes' | 'symbols';

declare module '../../core/document/preferences' {
  interface PreferenceValues extends Record<`userLibraries:${UserLibraryKind}`, UserLibrary[]> {}
}
declarePreferences({
  'userLibraries:swatches': [],
  'userLibraries:graphicStyles': [],
  'userLibraries:brushes': [],
  'userLibraries:symbols': [],
});

/** Returns the saved libraries of a kind, the newest last. */
export function listUserLibraries<Item>(app: App, kind: UserLibraryKind): UserLibrary<Item>[] {
  // Another window may have saved some.
  const stored: unknown = app.prefs.reread(`userLibraries:${kind}`);
  const isLibrary = (each: Partial<UserLibrary> | null) => !!each?.id && Array.isArray(each.items);
  return Array.isArray(stored) ? stored.filter(isLibrary) : [];
}

/**
 * Saves a library and returns its id. Replaces a library of the same name, which keeps its id. Throws if the
 * browser has no space; existing libraries then stay unchanged.
 */
function storeUserLibrary(app: App, kind: UserLibraryKind, name: string, items: readonly unknown[]): string {
  const libraries = listUserLibraries(app, kind);
  const replaced = libraries.find(library => library.name === name);
  const id = replaced?.id ?? newId('lib');
  const others = libraries.filter(library => library !== replaced);
  const library = { id, name, items: structuredClone([...items]) };
  if (!app.prefs.setIfStored(`userLibraries:${kind}`, [...others, library]))
    throw new UserError(`The library "${name}" could not be saved, since the browser has no room for it.`);
  return id;
}

function deleteUserLibrary(app: App, kind: UserLibraryKind, id: string): void {
  const kept = listUserLibraries(app, kind).filter(library => library.id !== id);
  app.prefs.set(`userLibraries:${kind}`, kept);
}

/** Asks for a name and saves a library. Returns the name, or null if nothing was saved. */
export async function saveUserLibrary(
  app: App,
  kind: UserLibraryKind,
  { title, items, defaultName }: { title: string; items: readonly unknown[]; defaultName: string },
): Promise<string | null> {
  if (!items.length) return null;
  const answer = await app.dialogs.form<{ name: string }>({
    title,
    fields: [{ key: 'name', label: 'Library Name', type: 'text', value: defaultName }],
  });
  const name = answer?.name.trim();
  if (!name) return null;
  const replaced = listUserLibraries(app, kind).find(library => library.name === name);
  if (replaced) {
    let message = `Replace the library "${name}"?`;
    // Only what is selected in the panel is saved, which may be just the item that was used last.
    if (items.length < replaced.items.length)
      message += ` It has ${replaced.items.length} items, the new one only ${items.length}.`;
    if ((await app.dialogs.confirm({ title, message, okLabel: 'Replace' })) !== true) return null;
  }
  const count = pluralCount(items.length, 'item');
  storeUserLibrary(app, kind, name, items);
  app.notify(`Saved "${name}" (${count}).`, { polite: true });
  return name;
}

/** Menu entries that open or delete the saved libraries of a kind. */
export function userLibraryMenu<Item>(
  app: App,
  kind: UserLibraryKind,
  open: (library: UserLibrary<Item>) => unknown,
): MenuSpec[] {
  const libraries = listUserLibraries<Item>(app, kind);
  if (!libraries.length) return [{ label: 'No Saved Libraries', enabled: false, run: () => {} }];
  return [
    ...libraries.map(library => ({ label: library.name, run: () => open(library) })),
    '-',
    {
      label: 'Delete Saved Library',
      submenu: libraries.map(({ id, name }) => ({
        label: name,
        run: async () => {
          const sure = await app.dialogs.confirm({
            title: 'Delete Library',
            message: `Delete the saved library "${name}"?`,
            okLabel: 'Delete',
            danger: true,
          });
          if (sure === true) deleteUserLibrary(app, kind, id);
        },
      })),
    },
  ];
}
