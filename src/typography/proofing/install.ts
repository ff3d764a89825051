import type { App } from '../../shell/app/app';
import { followLanguagePreferences } from './hyphenation/language-preferences';
import { installTextUtilities } from './install-text-utilities';

/** Spelling, hyphenation, finding and replacing: what texts are proofed with. */
export function installProofing(app: App): void {
  followLanguagePreferences(app);
  installTextUtilities(app);
}
