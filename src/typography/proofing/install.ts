import { plug } from '../../base/plug';
import type { App } from '../../shell/app/app';
import { installHyphenation } from './hyphenation/install-hyphenation';
import { installTextUtilities } from './install-text-utilities';
import { installSpelling } from './spelling/install-spelling';
import { GRAPH_WORDS } from './texts/graph-words';
import { keptWords } from './texts/kept-words';

/** Spelling, hyphenation, finding and replacing: what texts are proofed with. */
export function installProofing(app: App): void {
  installSpelling(app);
  installHyphenation(app);
  installTextUtilities(app);
  app.own(plug(keptWords, GRAPH_WORDS));
}
