import { artworkReady } from '../base/artwork-modules';
import { wrap } from '../base/plug';
import { type DocumentView, textNodes } from '../core/document/document-view';
import type { NeededArtwork } from '../core/live/settled-artwork';
import { addOfflineFonts } from '../engines/type/fonts/catalog';
import { fontEvents, loadStyleFace } from '../engines/type/fonts/load-fonts';
import { loadTextFonts } from '../engines/type/fonts/load-text-fonts';
import { TextEngineHooks } from '../engines/type/layout/hooks';
import type { App } from '../shell/app/app';
import { generatedTexts } from './generated-texts';

declare module '../shell/app/app' {
  interface AppExtras {
    /** Resolves when all faces of the text are there that a document shows; output waits for it. */
    textFontsReady?: (doc?: DocumentView, needed?: NeededArtwork) => Promise<unknown>;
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
  app.textFontsReady = async (doc = app.editor?.doc, needed) => {
    if (!doc) return;
    await artworkReady();
    await loadTextFonts([...textNodes(doc), ...(await generatedTexts(doc, needed))]);
  };
}
