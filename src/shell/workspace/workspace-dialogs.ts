import type { App } from '../app/app';
import { namedListEditor } from '../panels/named-list-editor';
import { captureWorkspace, currentWorkspaceKey, savedKey, savedWorkspaces } from './workspaces';

/** Asks for a name and saves the current arrangement as a workspace, which becomes the current one. */
export async function newWorkspaceDialog(app: App): Promise<void> {
  const title = 'New Workspace';
  const values = await app.dialogs.form<{ name: string }>({
    title,
    description: 'Saves the panels, tools and bars as they are now.',
    fields: [
      { key: 'name', label: 'Name', type: 'text', value: `Workspace ${savedWorkspaces(app).length + 1}` },
    ],
  });
  const name = values?.name.trim();
  if (!name) return;
  if (savedWorkspaces(app).some(each => each.name === name)) {
    const message = `Replace the workspace "${name}"?`;
    if ((await app.dialogs.confirm({ title, message, okLabel: 'Replace' })) !== true) return;
  }
  const others = savedWorkspaces(app).filter(each => each.name !== name);
  app.prefs.set('workspaces', [...others, captureWorkspace(app, name)]);
  app.prefs.set('workspace', savedKey(name));
  app.notify(`Saved workspace "${name}".`, { polite: true });
}

/**
 * Opens the dialog for renaming, duplicating and deleting saved workspaces. If the current one is renamed, it
 * stays current.
 */
export async function manageWorkspacesDialog(app: App): Promise<void> {
  const items = await editNamedListDialog(app, {
    title: 'Manage Workspaces',
    items: savedWorkspaces(app),
    label: 'Saved workspaces',
    empty: 'No saved workspaces. Use New Workspace to save one.',
    fallback: 'Workspace',
  });
  if (!items) return;
  const current = items.find(
    ({ before }) => before !== null && savedKey(before) === currentWorkspaceKey(app),
  );
  if (current) app.prefs.set('workspace', savedKey(current.item.name));
  app.prefs.set(
    'workspaces',
    items.map(({ item }) => item),
  );
}

export interface NamedListDialogOptions<T> {
  title: string;
  items: readonly T[];
  /** The accessible name of the list. */
  label: string;
  /** The text for an empty list. */
  empty: string;
  /** The name for items without one. */
  fallback: string;
}

interface EditedItem<T> {
  name: string;
  item: T;
  before: string | null;
}

/**
 * Opens a dialog for editing a list of named items. Resolves to the items with unique names, each with its
 * previous name (null for a copy), or to undefined if canceled.
 */
async function editNamedListDialog<T extends { name: string }>(
  app: App,
  { title, items, fallback, ...list }: NamedListDialogOptions<T>,
): Promise<{ item: T; before: string | null }[] | undefined> {
  const editor = namedListEditor<EditedItem<T>>({
    ...list,
    items: items.map(item => ({ name: item.name, item, before: item.name })),
    duplicate: ({ name, item }) => ({ name: `${name} copy`, item, before: null }),
  });
  const kept = (await app.dialogs.open({
    title,
    body: editor.el,
    buttons: [{ label: 'Cancel' }, { label: 'OK', value: editor.items, primary: true }],
  })) as EditedItem<T>[] | undefined;
  if (!kept) return undefined;
  const taken = new Set<string>();
  return kept.map(({ name: typed, item, before }) => {
    let name = typed.trim() || fallback;
    while (taken.has(name)) name += ' 2';
    taken.add(name);
    return { item: { ...item, name }, before };
  });
}
