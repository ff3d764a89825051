import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import { copyHooks } from '../core/document/copy-subtrees';
import { deletionHooks } from '../core/document/deletion-hooks';
import type { TextNode } from '../core/document/node';
import { overlayPainters } from '../core/render/canvas-hooks';
import type { App } from '../shell/app/app';
import { installPaintRouting } from './attributes/paint-routing';
import { installTypeMetrics } from './attributes/type-metrics';
import { installTypeMenu } from './commands/install-type-menu';
import { installShapingHooks } from './fonts/shape-run';
import { hyphenateOnDemand } from './hyphenate-on-demand';
import { installFontManager } from './install-font-manager';
import type { TextOutlineItem } from './outlines/text-outlines';
import { typeOverlayPainter } from './overlay/type-overlay';
import { healThreads, threadCopies } from './stories/edit-threads';
import { installStoryHook } from './stories/story-hook';
import { TYPE_TOOLS, VERTICAL_FRAME_TOOLS } from './tools/type-tool-classes';

const textOutlines = loadOnce(() => import('./outlines/text-outlines'));

declare module '../shell/app/app' {
  interface AppExtras {
    /** The outlines of a text; fails with a message for the user when a font has none. */
    textOutlines?: (node: TextNode) => Promise<TextOutlineItem[]>;
  }
}

/** Connects the type engine with the program: fonts, tools, painting of characters, commands. The order counts. */
export function installType(app: App): void {
  installFontManager(app);
  for (const tool of TYPE_TOOLS) app.registerTool(tool);
  app.own(plug(overlayPainters, typeOverlayPainter()));
  installPaintRouting(app);
  app.textOutlines = async node => (await textOutlines()).textOutlineItems(node);
  installTypeMenu(app);
  hyphenateOnDemand(app);
  installTypeMetrics(app);
  app.own(...installShapingHooks());
  installStoryHook(app);
  app.own(plug(deletionHooks, healThreads), plug(copyHooks, threadCopies));
  for (const tool of VERTICAL_FRAME_TOOLS) app.registerTool(tool);
}
