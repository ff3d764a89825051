import type { App } from '../../shell/app/app';
import { installHyphenation } from './hyphenation/install-hyphenation';
import { installTextUtilities } from './install-text-utilities';
import { installSpelling } from './spelling/install-spelling';

/** Spelling, hyphenation, finding and replacing: what texts are proofed with. */
export function installProofing(app: App): void {
  installSpelling(app);
  installHyphenation(app);
  installTextUtilities(app);
}
