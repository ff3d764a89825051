import type { App } from '../shell/app/app';
import { installCharacterCommands } from './commands/character-commands';
import { installTypeOptionCommands } from './commands/type-option-commands';
import { installTypePanels } from './panels/install-type-panels';
import { installStylePanels } from './styles/install-style-panels';

/** What typographers set type with: commands, styles and panels. The order is that of the features in menus. */
export function installTypography(app: App): void {
  installCharacterCommands(app);
  installTypeOptionCommands(app);
  installTypePanels(app);
  installStylePanels(app);
}
