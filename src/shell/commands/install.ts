/*
 * Registers the command that opens the shortcut editor and applies the user's shortcut overrides
 * as the app starts up.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../app/app';
import { activeShortcutOverrides, applyShortcutOverrides } from './shortcut-sets';

/**
 * Loaded on first use, so startup doesn't wait for the editor's code.
 */
const shortcuts = loadOnce(() => import('./shortcut-editor'));

/** Lets users change all shortcuts. */
export function installShortcutSets(app: App): void {
  const { commands } = app;
  commands.register({
    id: 'edit.keyboardShortcuts',
    label: 'Keyboard Shortcuts...',
    shortcut: 'Alt+Shift+Mod+K',
    run: async () => (await shortcuts()).openShortcutEditor(app),
  });
  // Reads the preferences at each call, so the second pass sees overrides that changed after the
  // first.
  const apply = () => applyShortcutOverrides(app, activeShortcutOverrides(app.prefs));
  app.on('started', apply);
  // The second pass also reaches commands that were registered after the first one, whose default
  // shortcuts would otherwise stay in force.
  app.on('complete', apply);
}
