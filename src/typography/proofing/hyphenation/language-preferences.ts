import { declarePreferences } from '../../../core/document/preferences';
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
    /** The language of new type. Defaults to that of the browser. */
    defaultLanguage: string;
  }
}

declarePreferences({ hyphenationExceptions: {}, defaultLanguage: browserLanguage() });

export const HYPHENATION_LANGUAGES = DOCUMENT_LANGUAGES.filter(({ code }) => code !== 'none');

/** Applies the stored language and exceptions to new type and the hyphenator. */
export function followLanguagePreferences(app: App): void {
  const applyLanguage = (): void => {
    const language = app.prefs.get('defaultLanguage');
    if (HYPHENATION_LANGUAGES.some(({ code }) => code === language))
      ensureTypeDefaults(app).char.language = language;
  };
  const applyExceptions = (): void => setHyphenationExceptions(app.prefs.get('hyphenationExceptions'));
  // Runs after the panels are available, so it must not replace a language chosen there.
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

/** Updates the layout of all texts and redraws them. */
function refreshTextLayout(app: App): void {
  resetTextCaches();
  for (const view of app.views.values()) view.invalidate();
  app.editor?.emit('overlay');
}
