/*
 * Collects the command lists of the window and registers them with the app in one call. Panel
 * commands follow later, when the app emits 'started'.
 */
import type { App } from '../app/app';
import { HELP_COMMANDS } from '../help/help-commands';
import { VIEW_COMMANDS } from '../views/view-commands';
import { APP_COMMANDS, registerPanelCommands } from './app-commands';
import { CANVAS_KEY_COMMANDS } from './canvas-key-commands';
import { DOCUMENT_COMMANDS, SWITCH_UNITS } from './document-commands';
import { HISTORY_COMMANDS } from './history-commands';

/** Registers the commands of the window, before those of the features. */
export function registerCoreCommands(app: App): void {
  // This runs at once, so these commands can be looked up by id as soon as the function returns.
  app.commands.register([
    ...HISTORY_COMMANDS,
    ...VIEW_COMMANDS,
    SWITCH_UNITS,
    ...DOCUMENT_COMMANDS,
    ...CANVAS_KEY_COMMANDS,
    ...APP_COMMANDS,
    ...HELP_COMMANDS,
  ]);
  // Only the listener is added here. Until the event arrives, the panel commands can't be found in
  // the registry.
  app.on('started', () => registerPanelCommands(app));
}
