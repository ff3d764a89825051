import type { App } from '../../shell/app/app';
import { followLanguagePreferences } from './hyphenation/language-preferences';

/** Spelling, hyphenation, finding and replacing: what texts are proofed with. */
export function installProofing(app: App): void {
  followLanguagePreferences(app);
}
