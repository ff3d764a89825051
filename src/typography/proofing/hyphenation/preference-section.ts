import type { ProvidedPreferenceSection } from '../../../preferences/preference-sections';
import type { App } from '../../../shell/app/app';
import type { HyphenationExceptions } from './exceptions';
import { hyphenationExceptionsEditor } from './exceptions-editor';
import { HYPHENATION_LANGUAGES } from './language-preferences';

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
        build: value => {
          const map = value as HyphenationExceptions;
          const editor = hyphenationExceptionsEditor(map, prefs.get('defaultLanguage'));
          return { el: editor.element, value: editor.value };
        },
      },
    ],
  };
}
