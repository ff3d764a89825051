import { plug, wrap } from '../base/plug';
import { copyHooks } from '../core/document/copy-subtrees';
import { deletionHooks } from '../core/document/deletion-hooks';
import { expansionHooks } from '../core/document/in-place-of';
import { installShapingHooks } from '../engines/type/fonts/shape-run';
import { TextEngineHooks } from '../engines/type/layout/hooks';
import { threads } from '../io/text-notes';
import type { App } from '../shell/app/app';
import { objectKinds } from '../shell/panels/object-kinds';
import { canvasWidgets } from '../tools/selection/canvas-widgets';
import { directSelectionPlugins } from '../tools/selection/direct-selection-hooks';
import { doubleClickHandlers } from '../tools/selection/double-click-handlers';
import { installTypeMetrics } from './attributes/type-metrics';
import { docOfNode } from './attributes/type-targets';
import { hyphenateOnDemand } from './hyphenate-on-demand';
import { cutOutOfThreads, frameAlone, healThreads, threadCopies } from './stories/edit-threads';
import { portPlugin, portWidget } from './stories/press-ports';
import { setStoriesAhead } from './stories/set-ahead';
import { installStoryHook } from './stories/story-hook';
import { textObjects } from './text-objects';
import { textWrapsFor } from './wrap/text-wraps';

export { typeOverlayPainter } from './overlay/type-overlay';

/** Installs features that are only needed once there is text: threads, languages, glyphs, and options. */
export function installWithText(app: App): void {
  hyphenateOnDemand(app);
  installTypeMetrics(app);
  installStoryHook(app);
  setStoriesAhead(app);
  app.own(
    ...installShapingHooks(),
    wrap(TextEngineHooks, 'wraps', () => node => {
      const doc = docOfNode(app, node);
      return doc && textWrapsFor(doc, node);
    }),
    wrap(threads, 'frameAlone', () => frameAlone),
    plug(deletionHooks, healThreads),
    plug(copyHooks, threadCopies),
    plug(expansionHooks, cutOutOfThreads),
    plug(canvasWidgets, portWidget(app)),
    plug(directSelectionPlugins, portPlugin(app)),
    plug(objectKinds, textObjects(app)),
    plug(doubleClickHandlers, ({ hit, event }) => {
      if (hit.type !== 'text') return false;
      app.setTool('type');
      app.tool?.editText?.(hit.id, event);
      return true;
    }),
  );
}
