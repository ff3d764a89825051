import { loadOnce } from '../../../base/load-once';
import { plug } from '../../../base/plug';
import type { ProvidedPreferenceSection } from '../../../preferences/preference-sections';
import { preferenceSectionProviders } from '../../../preferences/section-providers';
import type { App } from '../../../shell/app/app';
import type { Command } from '../../../shell/commands/command';
import { buildElement } from '../../../shell/ui/build-element';
import type { HyphenationExceptions } from './exceptions';
import type { ExceptionsEditor } from './exceptions-editor';
import { followLanguagePreferences, HYPHENATION_LANGUAGES } from './language-preferences';

const dialogs = loadOnce(() => import('./exceptions-dialog'));

const COMMANDS: readonly Command[] = [
  {
    id: 'edit.preferences.hyphenation',
    label: 'Hyphenation...',
    run: app => app.commands.run('edit.preferences', { section: 'hyphenation' }),
  },
  {
    id: 'type.hyphenationExceptions',
    label: 'Hyphenation Exceptions...',
    run: async app => (await dialogs()).hyphenationExceptionsDialog(app),
  },
];

/** The user's side of hyphenation: words that break otherwise, and the language of new type. */
export function installHyphenation(app: App): void {
  app.commands.register(COMMANDS);
  app.own(plug(preferenceSectionProviders, hyphenationPrefsSection));
  followLanguagePreferences(app);
}

export function hyphenationPrefsSection({ prefs }: App): ProvidedPreferenceSection {
  return {
    id: 'hyphenation',
    label: 'Hyphenation',
    after: 'slices',
    fields: [
      {
        type: 'select',
        key: 'defaultLanguage',
        label: 'Default Language',
        options: HYPHENATION_LANGUAGES.map(({ code, label }) => ({ value: code, label })),
        help: 'The language new type is set in: hyphenation and spell checking follow it.',
      },
      { type: 'heading', label: 'Exceptions' },
      {
        type: 'custom',
        key: 'hyphenationExceptions',
        label: 'Exceptions',
        build: value => lateEditor(value as HyphenationExceptions, prefs.get('defaultLanguage')),
      },
    ],
  };
}

/** The editor as soon as its module is here; until then the words stay as they are. */
function lateEditor(map: HyphenationExceptions, language: string) {
  const el = buildElement('div');
  let editor: ExceptionsEditor | null = null;
  const show = ({ hyphenationExceptionsEditor }: NonNullable<typeof dialogs.value>): void => {
    editor = hyphenationExceptionsEditor(map, language);
    el.append(editor.element);
  };
  if (dialogs.value) show(dialogs.value);
  else void dialogs().then(show, () => {});
  return { el, value: () => editor?.value() ?? map };
}
