import type { App } from '../app/app';
import { editNamedListDialog } from '../panels/named-list-editor';
import { askName } from '../ui/ask-name';
import {
  captureWorkspace,
  currentWorkspaceKey,
  savedKey,
  savedWorkspaces,
  type Workspace,
} from './workspaces';

/** Asks for a name and saves the current arrangement as a workspace, which becomes the current one. */
export async function newWorkspaceDialog(app: App): Promise<void> {
  const title = 'New Workspace';
  const name = await askName(app, title, `Workspace ${savedWorkspaces(app).length + 1}`, {
    description: 'Saves the panels, tools and bars as they are now.',
  });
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
  const edited = await editNamedListDialog<Workspace & { before?: string }>(app, {
    title: 'Manage Workspaces',
    items: savedWorkspaces(app).map(each => ({ ...each, before: each.name })),
    label: 'Saved workspaces',
    empty: 'No saved workspaces. Use New Workspace to save one.',
    fallback: 'Workspace',
    duplicate: ({ before: _, ...each }) => ({ ...each, name: `${each.name} copy` }),
  });
  if (!edited) return;
  const current = currentWorkspaceKey(app);
  const taken = new Set<string>();
  const workspaces = edited.map(({ before, ...workspace }) => {
    let { name } = workspace;
    while (taken.has(name)) name += ' 2';
    taken.add(name);
    if (before !== undefined && savedKey(before) === current) app.prefs.set('workspace', savedKey(name));
    return { ...workspace, name };
  });
  app.prefs.set('workspaces', workspaces);
}
