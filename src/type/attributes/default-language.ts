import { declarePreferences } from '../../core/document/preferences';
import { browserLanguage } from '../../engines/type/hyphenation/languages';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The language of new type; that of the browser until somebody chooses one. */
    defaultLanguage: string;
  }
}

declarePreferences({ defaultLanguage: browserLanguage() });
