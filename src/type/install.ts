/*
 * Sets up the type features of an app. Tools, commands and hooks are registered at once, while
 * some of the code behind them sits in dynamic imports. The functions for new text and outlines
 * await their module, so they return promises.
 */
import { artworkModule } from '../base/artwork-modules';
import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import type { TextNode } from '../core/document/node';
import { onArtwork, overlayPainters } from '../core/render/canvas-hooks';
import type { TextOutlineItem, TextShapeItem } from '../core/text/text-outlines';
import { loadTextFonts } from '../engines/type/fonts/load-text-fonts';
import type { App } from '../shell/app/app';
import { installPaintRouting } from './attributes/paint-routing';
import { installTypeMenu } from './commands/install-type-menu';
import { installFontManager } from './install-font-manager';
import { THREAD_COMMANDS } from './stories/thread-commands';
import { THREAD_TOOL, TYPE_TOOLS, VERTICAL_FRAME_TOOLS } from './tools/type-tool-list';
import { WRAP_COMMANDS } from './wrap/wrap-commands';

const newType = loadOnce(() => import('./tools/new-type'));
const textOutlines = loadOnce(() => import('../core/text/text-outlines'));

declare module '../shell/app/app' {
  interface AppExtras {
    /** Returns the outlines of a text. Throws an error with a message for the user if a font has none. */
    textOutlines?: (node: TextNode) => Promise<TextOutlineItem[]>;
    /** Returns the shapes of a text, or null if a font has none. */
    textShapes?: (node: TextNode) => Promise<TextShapeItem[] | null>;
  }
}

/** Installs fonts, type tools, character paints, and commands. The order matters. */
export function installType(app: App): void {
  const withText = artworkModule(async () => {
    const module = await import('./with-text');
    // The import can finish after the app has ended; the module is then still returned, but
    // nothing is installed into the app.
    if (!app.ended.aborted) module.installWithText(app);
    return module;
  });
  installFontManager(app);
  for (const tool of TYPE_TOOLS) app.registerTool(tool);
  // The painter doesn't wait for the module: until `value` is set, the optional call gives
  // undefined and adds no type overlay.
  app.own(
    plug(
      overlayPainters,
      onArtwork((...overlay) => withText.value?.typeOverlayPainter(...overlay)),
    ),
  );
  installPaintRouting(app);
  app.newText = async text => {
    const node = (await newType()).newTextNode(app, false, 0, 0, { text });
    // The node is handed over only after this wait, so that callers don't lay it out before its
    // fonts are loaded.
    await loadTextFonts([node]);
    return node;
  };
  // A failed import rejects this promise and that of textShapes, so it isn't mistaken for the null
  // of a font without outlines.
  app.textOutlines = async node => (await textOutlines()).textOutlineItems(node);
  app.textShapes = async node => (await textOutlines()).textShapes(node);
  installTypeMenu(app);
  app.registerTool(THREAD_TOOL);
  app.commands.register([...THREAD_COMMANDS, ...WRAP_COMMANDS]);
  for (const tool of VERTICAL_FRAME_TOOLS) app.registerTool(tool);
}
