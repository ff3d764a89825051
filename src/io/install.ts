/*
 * Connects import and export to the running app: it hands the app to the raster code, adds an SVG
 * exporter and a warning reporter, and sets up the clipboard. The SVG writer sits behind a dynamic
 * import, so it is fetched at the first export.
 */
import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import { lastingFields } from '../core/document/in-place-of';
import { ioContext } from '../raster/io-context';
import type { App } from '../shell/app/app';
import { installClipboardBridge } from './clipboard/install-clipboard';
import { installDropTargets } from './place/canvas-drop';
import { reportWarnings } from './report-warnings';

const svgExport = loadOnce(() => import('./svg/writer/write-svg'));

/** Installs import and export. Readers and writers load on first use. */
export function installIO(app: App): void {
  ioContext.app = app;
  app.own(
    () => {
      ioContext.app = undefined;
    },
    plug(lastingFields, 'spoken'),
  );
  // Spreads the present exporters first, so that those added earlier stay.
  app.exporters = {
    ...app.exporters,
    svg: async (editor, options) => (await svgExport()).writeSvg(app, editor, options),
  };
  app.tellImportWarnings = warnings => reportWarnings(app, warnings);
  installClipboardBridge(app);
  // Drop targets wait for `started`; the rest is set up at once.
  app.on('started', () => installDropTargets(app));
}
