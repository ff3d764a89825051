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
      // The section comes with what works on texts.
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

/** Registers the ways to the user's side of hyphenation; `followLanguagePreferences` does what it says. */
export function installHyphenation(app: App): void {
  app.commands.register(COMMANDS);
}
