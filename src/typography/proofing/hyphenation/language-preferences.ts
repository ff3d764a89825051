import { declarePreferences, PREFERENCES_DIALOG_DEFAULTS } from '../../../core/document/preferences';
import {
  browserLanguage,
  DEFAULT_LANGUAGE,
  DOCUMENT_LANGUAGES,
} from '../../../engines/type/hyphenation/languages';
import { resetTextCaches } from '../../../engines/type/layout/hooks';
import { setHyphenationExceptions } from '../../../engines/type/layout/hyphenate';
import type { App } from '../../../shell/app/app';
import { ensureTypeDefaults } from '../../../type/attributes/type-targets';
import type { HyphenationExceptions } from './exceptions';

declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    hyphenationExceptions: HyphenationExceptions;
    /** The language of new type; that of the browser until somebody chooses one. */
    defaultLanguage: string;
  }
}

declarePreferences({ hyphenationExceptions: {}, defaultLanguage: browserLanguage() });
// A reset keeps the user's words and takes back the language alone.
Object.assign(PREFERENCES_DIALOG_DEFAULTS, { defaultLanguage: browserLanguage() });

/** The languages that words can be hyphenated in. */
export const HYPHENATION_LANGUAGES = DOCUMENT_LANGUAGES.filter(({ code }) => code !== 'none');

/** Has new type and the hyphenator follow the stored language and words. */
export function followLanguagePreferences(app: App): void {
  const applyLanguage = (): void => {
    const language = app.prefs.get('defaultLanguage');
    if (HYPHENATION_LANGUAGES.some(({ code }) => code === language))
      ensureTypeDefaults(app).char.language = language;
  };
  const applyExceptions = (): void => setHyphenationExceptions(app.prefs.get('hyphenationExceptions'));
  // This comes after the panels: a language that was chosen there already stays.
  if (ensureTypeDefaults(app).char.language === DEFAULT_LANGUAGE) applyLanguage();
  applyExceptions();
  app.own(
    app.prefs.on('change', ({ key }) => {
      if (key === 'defaultLanguage') applyLanguage();
      if (key !== 'hyphenationExceptions') return;
      applyExceptions();
      refreshTextLayout(app);
    }),
  );
}

/** Sets and draws all texts again. */
function refreshTextLayout(app: App): void {
  resetTextCaches();
  for (const view of app.views.values()) view.invalidate();
  app.editor?.emit('overlay');
}
