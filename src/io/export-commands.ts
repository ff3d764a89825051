/*
 * Defines the menu commands that open the export and print dialogs. Each `run` awaits its dialog's
 * module before calling it, so building the list needs none of the dialog code. Conditions decide
 * when a command is enabled: an editor, or selected objects for the selection export.
 */
import { loadOnce } from '../base/load-once';
import type { Command } from '../shell/commands/command';
import { hasEditor, hasSelectedObjects } from '../shell/commands/conditions';

const exportAs = loadOnce(() => import('../output/export/export-as-dialog'));
const exportScreens = loadOnce(() => import('../output/export/export-screens-dialog'));
const printing = loadOnce(() => import('../output/print/print-dialog'));

export const EXPORT_COMMANDS: Command[] = [
  {
    id: 'file.exportAs',
    label: 'Export As...',
    enabled: hasEditor,
    run: async app => (await exportAs()).exportAsDialog(app),
  },
  {
    id: 'file.exportScreens',
    label: 'Export for Screens...',
    shortcut: 'Alt+Mod+E',
    enabled: hasEditor,
    run: async app => (await exportScreens()).exportScreensDialog(app, 'artboards'),
  },
  {
    id: 'file.exportSelection',
    label: 'Export Selection...',
    enabled: hasSelectedObjects,
    // The same dialog as for screens; only the second argument differs, and this one needs
    // selected objects to work on.
    run: async app => (await exportScreens()).exportScreensDialog(app, 'selection'),
  },
  {
    id: 'file.print',
    label: 'Print...',
    shortcut: 'Mod+P',
    enabled: hasEditor,
    run: async app => (await printing()).printDialog(app),
  },
];
