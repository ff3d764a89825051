/*
 * Describes the TIFF export while deferring its code: the options and the rendering share one
 * `loadOnce` import, which starts when either is first asked for.
 */
import { loadOnce } from '../../base/load-once';
import type { ExportFormat } from '../exporters';

const exporting = loadOnce(() => import('./tiff-export'));

export const tiffFormat: ExportFormat = {
  label: 'TIFF (tif)',
  title: 'TIFF',
  ext: 'tif',
  mime: 'image/tiff',
  defaults: { ppi: 300, mode: 'rgb', compression: 'lzw', byteOrder: 'II', antialias: true, alpha: false },
  options: async (...given) => (await exporting()).tiffOptions(...given),
  render: async (app, editor, region, options) =>
    (await exporting()).exportTiff(app, editor, region, options),
};
