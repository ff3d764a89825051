/*
 * Registers the selection features with the app: an icon, the Magic Wand tool and panel, the
 * commands and a menu source. Only light descriptions are created at startup. The tool, the panel,
 * the save functions and the edit dialog sit behind dynamic imports, so their modules load when
 * first needed. Conditions and labels need the saved selections right away, which is why that
 * module is imported directly.
 */
import { loadOnce } from '../base/load-once';
import { lazyTool } from '../editing/gestures/lazy-tool';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasSelectedObjects, onEditor } from '../shell/commands/conditions';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { addIcons } from '../shell/ui/icons';
import { ALIKE_COMMANDS } from './alike-commands';
import { currentSavedSelection, savedSelectionsMenu, savedSelectionsOf } from './saved-selections';

/**
 * Shared by the save and update commands.
 */
const saving = loadOnce(() => import('./save-selection'));
const editing = loadOnce(() => import('./edit-selections-dialog'));

const SAVED_COMMANDS: Command[] = [
  {
    id: 'select.save',
    label: 'Save Selection...',
    enabled: hasSelectedObjects,
    run: onEditor(async (editor, app) => (await saving()).saveSelection(editor, app)),
  },
  {
    id: 'select.edit',
    label: 'Edit Selection...',
    // The length serves as the condition: 0 disables the command.
    enabled: ({ editor }) => editor && savedSelectionsOf(editor.doc).length,
    run: onEditor(async (editor, app) => (await editing()).editSelectionsDialog(editor, app)),
  },
  {
    id: 'select.update',
    // A function, because the name depends on which saved selection is current when the label is
    // shown.
    label: ({ editor }) => {
      const current = editor && currentSavedSelection(editor);
      return current ? `Update Selection "${current.name}"` : 'Update Selection';
    },
    // The order matters: `app.editor!` relies on the first check having ruled out a missing
    // editor.
    enabled: app => hasSelectedObjects(app) && currentSavedSelection(app.editor!),
    run: onEditor(async (editor, app) => (await saving()).updateSavedSelection(editor, app)),
  },
];

/** Installs commands and tools for selecting similar objects, and saved selections. */
export function installSelectCommands(app: App): void {
  // The key has to match the `icon` of the panel registered below.
  addIcons({
    'panel-magic-wand': [
      ['path', { d: 'M3.5 20.5 12 12M15 2.5v3M15 8.5v3M10.5 7h3M16.5 7h3' }],
      ['path', { d: 'M14 16h7M14 20h7' }],
    ],
  });
  app.registerTool(
    lazyTool(
      {
        id: 'magic-wand',
        label: 'Magic Wand Tool',
        shortcut: 'Y',
        icon: 'tool-magic-wand',
        hint:
          'Click to select objects with similar attributes | Shift+Click to add | Option+Click to subtract | ' +
          'Double-click the tool for options',
      },
      async () => (await import('./magic-wand/magic-wand-tool')).MagicWandTool,
    ),
  );
  // The tool looks for this id in the dock to choose between opening the panel and showing the
  // dialog.
  app.registerPanel(
    lazyPanel(
      { id: 'magicWand', title: 'Magic Wand', icon: 'panel-magic-wand' },
      async () => (await import('./magic-wand/magic-wand-panel')).MagicWandPanel,
    ),
  );
  app.commands.register([...ALIKE_COMMANDS, ...SAVED_COMMANDS]);
  // Passes the function itself, not a finished menu, so the entries can be built from the saved
  // selections of the moment.
  app.menuSources.set('savedSelections', savedSelectionsMenu);
}
