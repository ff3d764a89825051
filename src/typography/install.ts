/*
 * Sets up typography by passing the app to the installer of each area. The part that works on
 * existing texts is handed to `artworkModule` as a callback with its own import, while the other
 * installers are called directly, in the order listed.
 */
import { artworkModule } from '../base/artwork-modules';
import type { App } from '../shell/app/app';
import { installCharacterEdit } from './character-edit/install-character-edit';
import { installCharacterCommands } from './commands/character-commands';
import { installTypeOptionCommands } from './commands/type-option-commands';
import { installTypeDialogs } from './dialogs/install-type-dialogs';
import { installGlyphFeatures } from './glyphs/install-glyph-features';
import { installTypeLayoutCommands } from './layout/install-type-layout';
import { installTypePanels } from './panels/install-type-panels';
import { installProofing } from './proofing/install';
import { installStylePanels } from './styles/install-style-panels';
import { installTabs } from './tabs/install-tabs';

/** Installs typography: commands, styles and panels. */
export function installTypography(app: App): void {
  artworkModule(async () => {
    const { installTypographyOfTexts } = await import('./with-text');
    // The app can end while the import is pending, and nothing should be installed into it after
    // that.
    if (!app.ended.aborted) installTypographyOfTexts(app);
  });
  installCharacterCommands(app);
  installTypeDialogs(app);
  installTypeOptionCommands(app);
  installTypePanels(app);
  installGlyphFeatures(app);
  installStylePanels(app);
  installTypeLayoutCommands(app);
  installTabs(app);
  installCharacterEdit(app);
  installProofing(app);
}
