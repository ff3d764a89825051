import type { App } from '../app/app';
import { ALIGN_COMMANDS } from './align-commands';
import { APP_COMMANDS, registerPanelCommands } from './app-commands';
import { CANVAS_KEY_COMMANDS } from './canvas-key-commands';
import { CLIPBOARD_COMMANDS } from './clipboard-commands';
import { DOCUMENT_COMMANDS, SWITCH_UNITS } from './document-commands';
import { HISTORY_COMMANDS } from './history-commands';
import { ISOLATION_COMMANDS } from './isolation-commands';
import { OBJECT_COMMANDS, OTHER_OBJECTS_COMMANDS } from './object-commands';
import { AVERAGE_AND_JOIN, PATH_COMMANDS } from './path-commands';
import { selectCommands } from './select-commands';
import { TRANSFORM_COMMANDS } from './transform-commands';
import { VIEW_COMMANDS } from './view-commands';

/** Registers what every document needs, before any feature; of two commands with one shortcut the later has it. */
export function registerCoreCommands(app: App): void {
  app.commands.register([
    ...HISTORY_COMMANDS,
    ...CLIPBOARD_COMMANDS,
    ...TRANSFORM_COMMANDS,
    ...OBJECT_COMMANDS,
    ...PATH_COMMANDS,
    ...ISOLATION_COMMANDS,
    ...selectCommands(),
    ...VIEW_COMMANDS,
    ...OTHER_OBJECTS_COMMANDS,
    AVERAGE_AND_JOIN,
    SWITCH_UNITS,
    ...DOCUMENT_COMMANDS,
    ...ALIGN_COMMANDS,
    ...CANVAS_KEY_COMMANDS,
    ...APP_COMMANDS,
  ]);
  app.on('started', () => registerPanelCommands(app));
}
