import { artworkModule } from '../base/artwork-modules';
import type { App } from '../shell/app/app';
import { installCharacterCommands } from './commands/character-commands';
import { installTypeOptionCommands } from './commands/type-option-commands';
import { installTypePanels } from './panels/install-type-panels';
import { installStylePanels } from './styles/install-style-panels';

/** What typographers set type with: commands, styles and panels. */
export function installTypography(app: App): void {
  artworkModule(async () => {
    const { installTypographyOfTexts } = await import('./with-text');
    if (!app.ended.aborted) installTypographyOfTexts(app);
  });
  installCharacterCommands(app);
  installTypeOptionCommands(app);
  installTypePanels(app);
  installStylePanels(app);
}
