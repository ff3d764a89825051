import type { Document } from '../../core/document/document';
import type { App } from '../../shell/app/app';
import { measurementFont } from '../engine/font-meter';
import { TextEngineHooks } from '../engine/hooks';
import { styledRanges } from '../engine/styled-ranges';
import { addOfflineFonts } from './catalog';
import { fontEvents, loadStyleFace, whenFontsIdle } from './load-fonts';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Resolves when all faces of a document's text are there; output waits for it. */
    textFontsReady?: (doc?: Document) => Promise<unknown>;
  }
}

/** Connects the fonts with the type engine and with what the window shows. */
export function installFontManager(app: App): void {
  if (app.cirrane?.offline) addOfflineFonts();
  TextEngineHooks.ensureFont = loadStyleFace;
  fontEvents.on('loaded', () => {
    for (const view of app.views.values()) view.invalidate();
    app.editor?.emit('overlay');
    app.dock?.update();
  });
  app.textFontsReady = async (doc = app.editor?.doc) => {
    const ranges = (doc?.leaves() ?? []).flatMap(node =>
      node.type === 'text'
        ? styledRanges(node).map(({ start, end, style }) => ({ style, text: node.text.slice(start, end) }))
        : [],
    );
    await Promise.all(ranges.map(({ style }) => loadStyleFace(style)));
    // Letters beyond those of Western Europe come in files of their own; what fails leaves the text in another font.
    const further = ranges.filter(({ text }) => /[\u0100-\uffff]/.test(text));
    await Promise.allSettled(
      further.map(({ style, text }) => document.fonts.load(measurementFont(style), text)),
    );
    await whenFontsIdle();
    // The faces are announced, and what was measured without them forgotten, shortly after.
    await new Promise(resolve => setTimeout(resolve, 32));
  };
}
