/*
 * Registers the spelling commands with the app. The dialogs sit behind a dynamic import that the
 * commands await, so their code isn't part of the startup.
 */
import { loadOnce } from '../../../base/load-once';
import type { App } from '../../../shell/app/app';
import type { Command } from '../../../shell/commands/command';
import { hasEditor } from '../../../shell/commands/conditions';

const dialogs = loadOnce(() => import('./spelling-dialogs'));

const COMMANDS: readonly Command[] = [
  {
    id: 'type.spelling.check',
    label: 'Check Spelling...',
    shortcut: 'Mod+I',
    enabled: hasEditor,
    run: async app => (await dialogs()).checkSpellingDialog(app),
  },
  {
    id: 'type.spelling.auto',
    label: 'Auto Spell Check',
    enabled: hasEditor,
    // A preference that was never set counts as off.
    checked: ({ prefs }) => !!prefs.get('autoSpellCheck'),
    run: ({ prefs, editor }) => {
      prefs.set('autoSpellCheck', !prefs.get('autoSpellCheck'));
      editor?.emit('overlay');
    },
  },
  {
    id: 'type.spelling.dictionary',
    label: 'Edit Custom Dictionary...',
    // Has no `enabled` condition, because the words belong to the preferences and can be edited
    // without an open document.
    run: async app => (await dialogs()).customDictionaryDialog(app),
  },
];

/** Installs the spelling commands. The underlines are loaded with the text features. */
export function installSpelling(app: App): void {
  app.commands.register(COMMANDS);
}
