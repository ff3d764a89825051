import type { App } from '../../shell/app/app';
import { installHyphenation } from './hyphenation/install-hyphenation';
import { installTypeUtilities } from './install-type-utilities';
import { installSpelling } from './spelling/install-spelling';

/** Installs spelling, hyphenation, and finding and replacing. */
export function installProofing(app: App): void {
  installSpelling(app);
  installHyphenation(app);
  installTypeUtilities(app);
}
