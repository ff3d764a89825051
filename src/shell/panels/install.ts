import type { App } from '../app/app';
import { installObjectCommands } from '../commands/further-object-commands';
import { HELP_COMMANDS } from './help';

/** Installs the panels that belong to no other feature, and the rest of the Object and Help menus. */
export function installPanelPack(app: App): void {
  installObjectCommands(app);
  app.commands.register(HELP_COMMANDS);
}
