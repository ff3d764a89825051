import { wrap } from '../base/plug';
import type { Document } from '../core/document/document';
import type { App } from '../shell/app/app';
import { TextEngineHooks } from './engine/hooks';
import { styledRanges } from './engine/styled-ranges';
import { addOfflineFonts } from './fonts/catalog';
import { fontEvents, loadStyleFace, whenFontsIdle } from './fonts/load-fonts';

declare module '../shell/app/app' {
  interface AppExtras {
    /** Resolves when all faces of a document's text are there; output waits for it. */
    textFontsReady?: (doc?: Document) => Promise<unknown>;
  }
}

/** Connects the fonts with the type engine and with what the window shows. */
export function installFontManager(app: App): void {
  if (app.cirrane?.offline) addOfflineFonts();
  const redraw = (): void => {
    for (const view of app.views.values()) view.invalidate();
    app.editor?.emit('overlay');
    app.dock?.update();
  };
  app.own(
    wrap(TextEngineHooks, 'ensureFont', () => loadStyleFace),
    fontEvents.on('loaded', redraw),
  );
  app.textFontsReady = async (doc = app.editor?.doc) => {
    for (const node of doc?.leaves() ?? []) {
      if (node.type !== 'text') continue;
      for (const { start, end, style } of styledRanges(node)) {
        void loadStyleFace(style);
        for (const character of new Set(node.text.slice(start, end).match(BEYOND_MAIN_FILES)))
          void loadStyleFace(style, character);
      }
    }
    await whenFontsIdle();
    // The faces are announced, and what was measured without them forgotten, shortly after.
    await new Promise(resolve => setTimeout(resolve, 32));
  };
}

/** Characters that the main file of a face may lack. */
const BEYOND_MAIN_FILES = /[\u0100-\uffff]/g;
