/*
 * Registers the output commands and a lazily loaded panel with the app, and gives it a function
 * for ink pixels. The code behind them is fetched by dynamic imports when first needed, so
 * installing stays cheap. The commands share one pattern: await the module, then call its dialog
 * with the app.
 */
import { loadOnce } from '../base/load-once';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasEditor, hasSelectedObjects } from '../shell/commands/conditions';
import { lazyPanel } from '../shell/panels/lazy-panel';

/**
 * These wrappers hold import functions, not modules. Nothing is fetched until one of them is
 * called.
 */
const exportAs = loadOnce(() => import('./export/export-as-dialog'));
const exportScreens = loadOnce(() => import('./export/export-screens-dialog'));
const flattening = loadOnce(() => import('./flatten/flatten-dialog'));
const packaging = loadOnce(() => import('./package/package-dialog'));
const printing = loadOnce(() => import('./print/print-dialog'));
const separating = loadOnce(() => import('./print/ink-pixels'));

/** Installs the export, print and packaging commands, and the Document Info panel. */
export function installOutputCommands(app: App): void {
  // COMMANDS is declared further down. That works because this function runs after the module has
  // been evaluated.
  app.commands.register(COMMANDS);
  app.registerPanel(
    lazyPanel(
      { id: 'documentInfo', title: 'Document Info', icon: 'panel-document-info' },
      async () => (await import('./document-info/document-info-panel')).DocumentInfoPanel,
    ),
  );
  // Callers omit the app, which is put in front of their arguments here. The result is a promise,
  // since the module may still have to load.
  app.inkPixels = async (...given) => (await separating()).inkPixels(app, ...given);
}

const COMMANDS: Command[] = [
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
    // Shares its dialog with Export Selection. The second argument tells the two apart.
    run: async app => (await exportScreens()).exportScreensDialog(app, 'artboards'),
  },
  {
    id: 'file.exportSelection',
    label: 'Export Selection...',
    enabled: hasSelectedObjects,
    run: async app => (await exportScreens()).exportScreensDialog(app, 'selection'),
  },
  {
    id: 'file.package',
    label: 'Package...',
    shortcut: 'Alt+Shift+Mod+P',
    enabled: hasEditor,
    run: async app => (await packaging()).packageCommand(app),
  },
  {
    id: 'file.print',
    label: 'Print...',
    shortcut: 'Mod+P',
    enabled: hasEditor,
    run: async app => (await printing()).printDialog(app),
  },
  {
    id: 'object.flatten',
    label: 'Flatten Transparency...',
    enabled: hasSelectedObjects,
    run: async app => (await flattening()).flattenDialog(app),
  },
];
