import { loadOnce } from '../base/load-once';
import type { App } from '../shell/app/app';
import { installCanvasDrop } from './canvas-drop';
import { installClipboard } from './clipboard/install-clipboard';

const svgExport = loadOnce(() => import('./svg/writer/export-svg'));

/** Brings artwork out of the program and into it; readers and writers load on first use. */
export function installIO(app: App): void {
  app.exporters = {
    ...app.exporters,
    svg: async (editor, options) => (await svgExport()).exportSvg(app, editor, options),
  };
  installClipboard(app);
  app.on('started', () => installCanvasDrop(app));
}
