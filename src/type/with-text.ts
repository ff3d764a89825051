import { plug } from '../base/plug';
import { copyHooks } from '../core/document/copy-subtrees';
import { deletionHooks } from '../core/document/deletion-hooks';
import type { App } from '../shell/app/app';
import { installTypeMetrics } from './attributes/type-metrics';
import { installShapingHooks } from './fonts/shape-run';
import { hyphenateOnDemand } from './hyphenate-on-demand';
import { healThreads, threadCopies } from './stories/edit-threads';
import { installStoryHook } from './stories/story-hook';

export { paintTypeOverlay } from './overlay/type-overlay';

/** Connects what works on texts only, and so isn't needed before there are any: threads, languages, glyphs, options. */
export function installWithText(app: App): void {
  hyphenateOnDemand(app);
  installTypeMetrics(app);
  installStoryHook(app);
  app.own(...installShapingHooks(), plug(deletionHooks, healThreads), plug(copyHooks, threadCopies));
}
