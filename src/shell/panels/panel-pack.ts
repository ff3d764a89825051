import type { App } from '../app/app';
import { HELP_COMMANDS } from './help';

/** Installs the panels that belong to no other feature, and the rest of the Help menu. */
export function installPanelPack(app: App): void {
  app.commands.register(HELP_COMMANDS);
}
