/*
 * Defines the commands for files and the entries of the recent files menu. Commands that open,
 * save or revert go to the file service, while the others load a module on demand and call it with
 * the app. Saving and reverting act on an editor passed in the argument if there is one, so they
 * also work for a document that isn't active; the dialogs for setup and information go by the
 * active editor alone.
 */
import { loadOnce } from '../base/load-once';
import type { Editor } from '../core/editor/editor';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import type { MenuItem } from '../shell/commands/menu-types';
import type { AppFiles } from './app-files';
import { baseName, parentPath } from './format/file-names';

/**
 * The imports sit inside functions, so defining the commands doesn't itself require the code of
 * the dialogs.
 */
const templates = loadOnce(() => import('./new-document/template-dialog'));
const documentSetup = loadOnce(() => import('./document-setup/document-setup-dialog'));
const fileInfo = loadOnce(() => import('./info/file-info-dialog'));
const documentInfo = loadOnce(() => import('./document-setup/document-info-dialog'));
const newDocument = loadOnce(() => import('./new-document/create-document'));

const MENU_ENTRIES = 10;

/** The editor in the command's argument, or else the active one. */
const editorOf = (app: App, argument: unknown): Editor | null =>
  (argument as { editor?: Editor } | undefined)?.editor ?? app.editor;

export function fileCommands({ service }: AppFiles): Command[] {
  // Looks up the editor just as `run` does. Checking `app.editor` instead would disable saving for
  // an editor that is passed in while none is active.
  const hasEditor = (app: App, argument: unknown) => !!editorOf(app, argument);
  return [
    {
      id: 'file.newFromTemplate',
      label: 'New from Template...',
      shortcut: 'Shift+Mod+N',
      run: async app => (await templates()).newFromTemplate(app),
    },
    {
      id: 'file.newQuick',
      label: 'New with Last Settings',
      shortcut: 'Alt+Mod+N',
      run: async app => (await newDocument()).newDocumentQuick(app),
    },
    { id: 'file.open', label: 'Open...', shortcut: 'Mod+O', run: () => service.open() },
    { id: 'file.openLocal', label: 'Open from This Computer...', run: () => service.openLocal() },
    {
      id: 'file.save',
      label: 'Save',
      shortcut: 'Mod+S',
      enabled: hasEditor,
      run: (app, argument) => service.save(editorOf(app, argument)),
    },
    {
      id: 'file.saveAs',
      label: 'Save As...',
      shortcut: 'Shift+Mod+S',
      enabled: hasEditor,
      run: (app, argument) => service.saveAs(editorOf(app, argument)),
    },
    {
      id: 'file.saveCopy',
      label: 'Save a Copy...',
      shortcut: 'Alt+Mod+S',
      enabled: hasEditor,
      run: (app, argument) => service.saveAs(editorOf(app, argument), { copy: true }),
    },
    {
      id: 'file.revert',
      label: 'Revert',
      shortcut: 'F12',
      // An editor alone isn't enough here, so the service decides, and it is asked about the same
      // editor that `run` would revert.
      enabled: (app, argument) => service.canRevert(editorOf(app, argument)),
      run: (app, argument) => service.revert(editorOf(app, argument)),
    },
    {
      id: 'file.documentSetup',
      label: 'Document Setup...',
      shortcut: 'Alt+Mod+P',
      // The dialog receives only `app`, so an editor in the argument plays no part.
      enabled: ({ editor }) => editor,
      run: async app => (await documentSetup()).documentSetupDialog(app),
    },
    {
      id: 'file.info',
      label: 'File Info...',
      shortcut: 'Alt+Shift+Mod+I',
      enabled: ({ editor }) => editor,
      run: async app => (await fileInfo()).openFileInfo(app),
    },
    {
      id: 'file.documentInfo',
      label: 'Document Info',
      enabled: ({ editor }) => editor,
      run: async app => (await documentInfo()).documentInfoDialog(app),
    },
  ];
}

/** The entries of the menu "Open Recent Files". Files with the same name show their folders. */
export function recentMenuItems({ service, recent, clearRecent }: AppFiles): MenuItem[] {
  // Cut before names are compared, so a file beyond the first ten can't make a shown entry display
  // its folder.
  const entries = recent.list().slice(0, MENU_ENTRIES);
  if (!entries.length) return [];
  const items = entries.map((entry): MenuItem => {
    const { name, path } = entry;
    // The filter also finds the entry itself, so a unique name gives 1.
    const isShared = entries.filter(other => other.name === name).length > 1;
    // Two files `a` in the folders `x` and `y` become `a (x)` and `a (y)`. A folder without a name
    // shows as `/`, and an entry without a path keeps its plain name.
    const label = isShared && path ? `${name} (${baseName(parentPath(path)) || '/'})` : name;
    // Holds the entry rather than its position, so the item still opens the right file if the list
    // changes meanwhile.
    return { type: 'cmd', label, enabled: true, checked: null, run: () => service.openRecent(entry) };
  });
  return [
    ...items,
    { type: 'sep' },
    { type: 'cmd', label: 'Clear Recent Files', enabled: true, checked: null, run: clearRecent },
  ];
}
