/*
 * Routes the text engine's font requests to the font loader and redraws the app when a face
 * arrives. Output can wait on one promise that covers the document's own text nodes and the texts
 * in generated artwork alike.
 */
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
    /** Resolves when all fonts in a document are loaded. Export and print wait for it. */
    textFontsReady?: (doc?: DocumentView, needed?: NeededArtwork) => Promise<unknown>;
  }
}

/** Connects loaded fonts with the text engine and the display. */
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
  // A plain assignment replaces what was there, so wrappers such as the one in hyphenateOnDemand
  // must be added after this call.
  app.textFontsReady = async (doc = app.editor?.doc, needed) => {
    if (!doc) return;
    // Comes before generatedTexts, which may have to generate artwork; fonts are requested only
    // once both lists of texts are complete.
    await artworkReady();
    await loadTextFonts([...textNodes(doc), ...(await generatedTexts(doc, needed))]);
  };
}
