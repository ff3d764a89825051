import { artworkReady } from '../../../base/artwork-modules';
import { loadOnce } from '../../../base/load-once';
import type { App } from '../../../shell/app/app';
import type { Command } from '../../../shell/commands/command';

const dialog = loadOnce(() => import('./exceptions-dialog'));

const COMMANDS: readonly Command[] = [
  {
    id: 'edit.preferences.hyphenation',
    label: 'Hyphenation...',
    async run({ commands }) {
      // The preferences section is loaded with the text features.
      await artworkReady();
      await commands.run('edit.preferences', { section: 'hyphenation' });
    },
  },
  {
    id: 'type.hyphenationExceptions',
    label: 'Hyphenation Exceptions...',
    run: async app => (await dialog()).hyphenationExceptionsDialog(app),
  },
];

/** Installs the hyphenation commands. `followLanguagePreferences` applies the settings. */
export function installHyphenation(app: App): void {
  app.commands.register(COMMANDS);
}
